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
/// A tag in a text: color=NAME, color=#RRGGBB, size=N, b and i with their closing tags, and "quad size=N/", which reserves a
/// square for an icon.
/// </summary>
record struct TextTag(TagKind Kind, bool IsClosing)
{
    /// <summary>The maximum length of a tag. The limit keeps the parsing of texts with many angle brackets fast.</summary>
    const int MaxLength = 80;

    const float MaxSize = 1000f;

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
        int end = text[..Math.Min(text.Length, MaxLength)].IndexOf('>');
        tag = default;
        // If there is another opening bracket before the closing one, the tag can only start there.
        if (end < 2 || text[1..end].Contains('<') || !TryParse(text[1..end], out tag))
            return false;
        tag.Length = end + 1;
        return true;
    }

    static bool TryParse(ReadOnlySpan<char> content, out TextTag tag)
    {
        bool isClosing = content[0] == '/';
        tag = new(TagKind.Color, isClosing);
        switch (isClosing ? content[1..] : content)
        {
            case "b":
                tag.Kind = TagKind.Bold;
                return true;
            case "i":
                tag.Kind = TagKind.Italic;
                return true;
            case "color" when isClosing:
                return true;
            case "size" when isClosing:
                tag.Kind = TagKind.Size;
                return true;
        }
        if (content.StartsWith("color="))
            return TryReadColor(content["color=".Length..].ToString(), ref tag);
        if (content.StartsWith("size="))
        {
            tag.Kind = TagKind.Size;
            return TryReadSize(content["size=".Length..], ref tag);
        }
        if (!content.StartsWith("quad") || !content.EndsWith("/"))
            return false;
        tag.Kind = TagKind.Icon;
        int size = content.IndexOf(" size=");
        if (size < 0)
            return content["quad".Length..^1].IsWhiteSpace();
        ReadOnlySpan<char> number = content[(size + " size=".Length)..^1];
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
        return isNumber && size is > 0f and <= MaxSize;
    }
}
