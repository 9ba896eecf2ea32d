using System.Globalization;
using System.Text;
using Engine;
using Engine.UI;

[assembly: Feature(typeof(FontFormat))]

namespace Engine.UI;

/// <summary>
/// A font file. The <see cref="FallbackFonts"/> supply the characters that the file does not contain. The line height depends
/// only on the font itself.
/// </summary>
[ScriptApi]
public sealed class Font : Object
{
    const int BlockSize = 256;

    /// <summary>
    /// The maximum number of missing characters that are logged. Texts from other players can contain any character.
    /// </summary>
    const int MaxReports = 20;

    static int reportCount;

    readonly Typeface? typeface;
    readonly FontGlyph[]?[] glyphBlocks = new FontGlyph[0x110000 / BlockSize][];

    internal Font(Typeface? typeface) => this.typeface = typeface;

    /// <summary>
    /// Gets the font for labels to which no font was assigned. It consists of the <see cref="FallbackFonts"/>.
    /// </summary>
    public static Font standard => field ??= new(null) { name = "standard", neverStored = true };

    Typeface? PrimaryTypeface => typeface ?? (FallbackFonts.All is [var first, ..] ? first : null);

    /// <summary>Gets whether any font is available. Otherwise no text can be displayed.</summary>
    internal bool HasTypeface => PrimaryTypeface is not null;

    internal float Ascent => PrimaryTypeface?.Ascent ?? 0f;

    internal float Descent => PrimaryTypeface?.Descent ?? 0f;

    internal ref readonly FontGlyph this[int character]
    {
        get
        {
            FontGlyph[] block = glyphBlocks[character / BlockSize] ?? FillBlock(character / BlockSize);
            ref FontGlyph glyph = ref block[character % BlockSize];
            if (glyph.Advance < 0f)
                glyph = FindGlyph(character);
            return ref glyph;
        }
    }

    FontGlyph[] FillBlock(int index)
    {
        var block = new FontGlyph[BlockSize];
        Array.Fill(block, new(null, 0, Advance: -1f, IsBlank: false));
        return glyphBlocks[index] = block;
    }

    FontGlyph FindGlyph(int character)
    {
        // Half of a surrogate pair is not a valid character.
        Rune rune = Rune.IsValid(character) ? new(character) : Rune.ReplacementChar;
        UnicodeCategory category = Rune.GetUnicodeCategory(rune);
        bool isBlank = Rune.IsWhiteSpace(rune);
        if (category is UnicodeCategory.Control or UnicodeCategory.Format or UnicodeCategory.LineSeparator)
            return new(null, 0, character == '\t' ? 4f * this[' '].Advance : 0f, isBlank);
        if (typeface is not null && TryGetGlyph(typeface, character, isBlank) is { } glyph)
            return glyph;
        foreach (Typeface typeface in FallbackFonts.All)
            if (TryGetGlyph(typeface, character, isBlank) is { } common)
                return common;
        if (category is UnicodeCategory.NonSpacingMark)
            return new(null, 0, 0f, isBlank);
        if (!isBlank && !FallbackFonts.LacksChinese && reportCount++ < MaxReports)
            Debug.LogWarning($"No font contains the character U+{character:X4}. Texts show an empty space instead.");
        return new(null, 0, character < 0x2E80 ? 0.5f : 1f, isBlank);
    }

    static FontGlyph? TryGetGlyph(Typeface typeface, int character, bool isBlank) =>
        typeface.GetGlyph(character) is > 0 and var glyph ? new(typeface, glyph, typeface.GetAdvance(glyph), isBlank) : null;
}

sealed class FontFormat : IAssetFormat
{
    public string[] Extensions => [".ttf", ".otf", ".ttc"];

    public Object? Load(string path, ReadOnlyMemory<byte> content, Type type) =>
        type.IsAssignableFrom(typeof(Font)) && Typeface.Open(content.Span) is { } typeface ? new Font(typeface) : null;
}
