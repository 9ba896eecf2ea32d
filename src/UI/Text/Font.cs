using System.Globalization;
using System.Text;
using Engine;
using Engine.UI;

[assembly: Feature(typeof(FontFormat))]

namespace Engine.UI;

/// <summary>
/// A font file. The common fonts supply the characters that it does not contain. The line height depends only on the font itself.
/// </summary>
[ScriptApi]
public sealed class Font : Object
{
    const int BlockSize = 256;

    /// <summary>
    /// The maximum number of missing characters that are logged. Texts from other players can contain any character.
    /// </summary>
    const int MostReports = 20;

    static int reports;

    readonly Typeface? own;
    readonly Letter[]?[] blocks = new Letter[0x110000 / BlockSize][];

    internal Font(Typeface? own) => this.own = own;

    /// <summary>Gets the common fonts, for labels without a font.</summary>
    public static Font standard => field ??= new(null) { name = "standard", neverStored = true };

    Typeface? First => own ?? (CommonFonts.All is [var first, ..] ? first : null);

    /// <summary>Gets whether any font is available. Otherwise no text can be displayed.</summary>
    internal bool HasLetters => First is not null;

    internal float Ascent => First?.Ascent ?? 0f;

    internal float Descent => First?.Descent ?? 0f;

    internal ref readonly Letter this[int character]
    {
        get
        {
            Letter[] block = blocks[character / BlockSize] ?? FillBlock(character / BlockSize);
            ref Letter letter = ref block[character % BlockSize];
            if (letter.Advance < 0f)
                letter = Find(character);
            return ref letter;
        }
    }

    Letter[] FillBlock(int number)
    {
        var block = new Letter[BlockSize];
        Array.Fill(block, new(null, 0, Advance: -1f, IsBlank: false));
        return blocks[number] = block;
    }

    Letter Find(int character)
    {
        // Half of a surrogate pair is not a valid character.
        Rune rune = Rune.IsValid(character) ? new(character) : Rune.ReplacementChar;
        UnicodeCategory kind = Rune.GetUnicodeCategory(rune);
        bool isBlank = Rune.IsWhiteSpace(rune);
        if (kind is UnicodeCategory.Control or UnicodeCategory.Format or UnicodeCategory.LineSeparator)
            return new(null, 0, character == '\t' ? 4f * this[' '].Advance : 0f, isBlank);
        if (own is not null && From(own, character, isBlank) is { } letter)
            return letter;
        foreach (Typeface typeface in CommonFonts.All)
            if (From(typeface, character, isBlank) is { } common)
                return common;
        if (kind is UnicodeCategory.NonSpacingMark)
            return new(null, 0, 0f, isBlank);
        if (!isBlank && !CommonFonts.LacksChinese && reports++ < MostReports)
            Debug.LogWarning($"No font contains the character U+{character:X4}. Texts show an empty space instead.");
        return new(null, 0, character < 0x2E80 ? 0.5f : 1f, isBlank);
    }

    static Letter? From(Typeface typeface, int character, bool isBlank) =>
        typeface.GlyphOf(character) is > 0 and var glyph ? new(typeface, glyph, typeface.AdvanceOf(glyph), isBlank) : null;
}

sealed class FontFormat : IAssetFormat
{
    public string[] Extensions => [".ttf", ".otf", ".ttc"];

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) =>
        type.IsAssignableFrom(typeof(Font)) && Typeface.Open(content.Span) is { } typeface ? new Font(typeface) : null;
}
