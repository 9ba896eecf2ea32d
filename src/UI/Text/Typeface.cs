using SkiaSharp;

namespace Engine.UI;

/// <summary>The glyphs of a font file. Lengths are fractions of the font size.</summary>
sealed class Typeface
{
    /// <summary>The font size for measurements. It is large, so that the results are exact.</summary>
    const float MeasurementSize = 1000f;

    /// <summary>The font tables with color glyphs: "CBDT", "COLR", "SVG " and "sbix".</summary>
    static readonly uint[] ColorGlyphTables = [0x43424454, 0x434F4C52, 0x53564720, 0x73626978];

    static int lastId;

    readonly SKFont font;

    /// <summary>Whether some glyphs may be color images.</summary>
    readonly bool hasColorGlyphs;

    Typeface(SKTypeface source)
    {
        Source = source;
        font = new(source, MeasurementSize) { LinearMetrics = true, Hinting = SKFontHinting.None };
        Ascent = -font.Metrics.Ascent / MeasurementSize;
        Descent = font.Metrics.Descent / MeasurementSize;
        hasColorGlyphs = source.GetTableTags().Any(tag => ColorGlyphTables.Contains(tag));
    }

    public SKTypeface Source { get; }

    /// <summary>Gets a number that identifies the typeface.</summary>
    public int Id { get; } = lastId++;

    /// <summary>Gets the height of a line above the baseline.</summary>
    public float Ascent { get; }
    public float Descent { get; }

    /// <summary>Opens a font file. Returns null if the file is missing or invalid.</summary>
    public static Typeface? Open(string path) =>
        File.Exists(path) && SKTypeface.FromFile(path, 0) is { } source ? new(source) : null;

    /// <inheritdoc cref="Open(string)"/>
    public static Typeface? Open(ReadOnlySpan<byte> file) =>
        SKTypeface.FromData(SKData.CreateCopy(file), 0) is { } source ? new(source) : null;

    /// <summary>
    /// Returns the glyph of a character, or 0 if the font has none. A glyph that is only a color image does not count, because
    /// texts are drawn from outlines.
    /// </summary>
    public ushort GetGlyph(int character)
    {
        ushort glyph = font.GetGlyph(character);
        if (!hasColorGlyphs)
            return glyph;
        using SKPath? outline = font.GetGlyphPath(glyph);
        return outline is { IsEmpty: false } ? glyph : (ushort)0;
    }

    /// <summary>Returns the distance to the next glyph.</summary>
    public float GetAdvance(ushort glyph)
    {
        Span<float> width = stackalloc float[1];
        font.GetGlyphWidths([glyph], width, []);
        return width[0] / MeasurementSize;
    }
}
