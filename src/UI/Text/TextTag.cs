using System.Globalization;

namespace Engine.UI;

enum TagKind : byte
{
    Color,
    Size,
    Bold,
    Italic,
    Icon,
}

/// <summary>
/// A tag in a text: color=NAME or color=#RRGGBB, size=N, b and i with their ends, and "quad size=N", which keeps a square free for an
/// icon.
/// </summary>
record struct TextTag(TagKind Kind, bool IsEnd)
{
    /// <summary>What is longer is no tag, so that a text full of brackets is read as quickly as any other.</summary>
    const int Longest = 80;

    const float LargestSize = 1000f;

    /// <summary>Where it stands in the text.</summary>
    public int Start { get; set; }
    public int Length { get; private set; }

    public Color Color { get; private set; }

    /// <summary>0 for an icon that is as large as the text.</summary>
    public float Size { get; private set; }

    /// <summary>
    /// The number of the tag that it ends, for a beginning its own number once its end is found. Below 0 the tag is text like any other.
    /// </summary>
    public int Partner { get; set; } = -1;

    /// <summary>Reads the tag that a text begins with.</summary>
    public static bool TryRead(ReadOnlySpan<char> text, out TextTag tag)
    {
        int end = text[..Math.Min(text.Length, Longest)].IndexOf('>');
        tag = default;
        // With a bracket in it, it is the beginning of another one at most.
        if (end < 2 || text[1..end].Contains('<') || !TryReadInner(text[1..end], out tag))
            return false;
        tag.Length = end + 1;
        return true;
    }

    static bool TryReadInner(ReadOnlySpan<char> inner, out TextTag tag)
    {
        bool isEnd = inner[0] == '/';
        tag = new(TagKind.Color, isEnd);
        switch (isEnd ? inner[1..] : inner)
        {
            case "b":
                tag.Kind = TagKind.Bold;
                return true;
            case "i":
                tag.Kind = TagKind.Italic;
                return true;
            case "color" when isEnd:
                return true;
            case "size" when isEnd:
                tag.Kind = TagKind.Size;
                return true;
        }
        if (inner.StartsWith("color="))
            return TryReadColor(inner["color=".Length..].ToString(), ref tag);
        if (inner.StartsWith("size="))
        {
            tag.Kind = TagKind.Size;
            return TryReadSize(inner["size=".Length..], ref tag);
        }
        if (!inner.StartsWith("quad") || !inner.EndsWith("/"))
            return false;
        tag.Kind = TagKind.Icon;
        int size = inner.IndexOf(" size=");
        if (size < 0)
            return inner["quad".Length..^1].IsWhiteSpace();
        ReadOnlySpan<char> number = inner[(size + " size=".Length)..^1];
        int numberEnd = number.IndexOf(' ');
        return TryReadSize(numberEnd < 0 ? number : number[..numberEnd], ref tag);
    }

    static bool TryReadColor(string name, ref TextTag tag)
    {
        bool isColor = Color.TryParse(name, out Color color);
        tag.Color = color;
        return isColor;
    }

    static bool TryReadSize(ReadOnlySpan<char> number, ref TextTag tag)
    {
        bool isNumber = float.TryParse(number, NumberStyles.AllowDecimalPoint, CultureInfo.InvariantCulture, out float size);
        tag.Size = size;
        return isNumber && size is > 0f and <= LargestSize;
    }
}
