using SkiaSharp;

namespace Engine.UI;

/// <summary>The letters of one font file. Lengths are parts of the font size.</summary>
sealed class Typeface
{
    /// <summary>Large enough for exact lengths.</summary>
    const float MeasuredSize = 1000f;

    /// <summary>"CBDT", "COLR", "SVG " and "sbix".</summary>
    static readonly uint[] PictureTables = [0x43424454, 0x434F4C52, 0x53564720, 0x73626978];

    static int count;

    readonly SKFont font;

    /// <summary>Some of its letters may be coloured pictures.</summary>
    readonly bool hasPictures;

    Typeface(SKTypeface source)
    {
        Source = source;
        font = new(source, MeasuredSize) { LinearMetrics = true, Hinting = SKFontHinting.None };
        Ascent = -font.Metrics.Ascent / MeasuredSize;
        Descent = font.Metrics.Descent / MeasuredSize;
        hasPictures = source.GetTableTags().Any(tag => PictureTables.Contains(tag));
    }

    public SKTypeface Source { get; }

    /// <summary>Tells it from all others.</summary>
    public int Number { get; } = count++;

    /// <summary>How far a line reaches above and below the foot of its letters.</summary>
    public float Ascent { get; }
    public float Descent { get; }

    /// <summary>Null when the file is missing or no font.</summary>
    public static Typeface? Open(string path) =>
        File.Exists(path) && SKTypeface.FromFile(path, 0) is { } source ? new(source) : null;

    /// <inheritdoc cref="Open(string)"/>
    public static Typeface? Open(ReadOnlySpan<byte> file) =>
        SKTypeface.FromData(SKData.CreateCopy(file), 0) is { } source ? new(source) : null;

    /// <summary>0 when the font does not have the character, or only as a coloured picture: texts are drawn from outlines.</summary>
    public ushort GlyphOf(int character)
    {
        ushort glyph = font.GetGlyph(character);
        if (!hasPictures)
            return glyph;
        using SKPath? outline = font.GetGlyphPath(glyph);
        return outline is { IsEmpty: false } ? glyph : (ushort)0;
    }

    /// <summary>How far the next letter stands from this one.</summary>
    public float AdvanceOf(ushort glyph)
    {
        Span<float> width = stackalloc float[1];
        font.GetGlyphWidths([glyph], width, []);
        return width[0] / MeasuredSize;
    }
}
