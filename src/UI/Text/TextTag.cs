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
/// A tag in a text: color=NAME, color=#RRGGBB, size=N, b and i with their closing tags, and "quad size=N", which reserves a
/// square for an icon.
/// </summary>
record struct TextTag(TagKind Kind, bool IsEnd)
{
    /// <summary>The maximum length of a tag. The limit keeps the parsing of texts with many angle brackets fast.</summary>
    const int Longest = 80;

    const float LargestSize = 1000f;

    /// <summary>Gets or sets the index of the tag in the text.</summary>
    public int Start { get; set; }
    public int Length { get; private set; }

    public Color Color { get; private set; }

    /// <summary>Gets the font size. For an icon, 0 means the size of the text.</summary>
    public float Size { get; private set; }

    /// <summary>
    /// Gets or sets the index of the opening tag that this tag closes. For an opening tag, it is the tag's own index once the
    /// closing tag was found. A negative value means that the tag is treated as text.
    /// </summary>
    public int Partner { get; set; } = -1;

    /// <summary>Reads the tag at the start of a text. Returns false if there is no valid tag.</summary>
    public static bool TryRead(ReadOnlySpan<char> text, out TextTag tag)
    {
        int end = text[..Math.Min(text.Length, Longest)].IndexOf('>');
        tag = default;
        // If there is another opening bracket before the closing one, the tag can only start there.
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
