namespace Engine.UI;

/// <summary>
/// Creates the quads of a run. Glyphs are drawn in their size on the screen and aligned to its pixels, so that they are sharp.
/// Heights are in pixels above the lower edge of the area, horizontal positions are in units.
/// </summary>
readonly ref struct QuadBuilder
{
    public readonly TextRun Run;
    public readonly Font Font;
    public readonly float PixelsPerUnit;

    readonly GlyphKey key;
    readonly Vector2 origin;
    readonly float unitsPerPixel;

    /// <summary>
    /// The scale of the glyph images. It is 1 except for texts that are too small or too large to be drawn in their size.
    /// </summary>
    readonly float imageScale;
    readonly int subpixelPositions;

    public QuadBuilder(in TextRun run, in TextSettings settings)
    {
        Run = run;
        Font = settings.Font;
        PixelsPerUnit = settings.PixelsPerUnit;
        origin = settings.Area.position;
        unitsPerPixel = 1f / PixelsPerUnit;
        float size = run.Size * PixelsPerUnit;
        float glyphSize = GlyphKey.Quantize(size, out bool isOutOfRange);
        imageScale = isOutOfRange ? size / glyphSize : 1f;
        subpixelPositions = glyphSize <= GlyphKey.MaxSubpixelSize ? GlyphKey.SubpixelPositions : 1;
        key = GlyphKey.Create(glyphSize, run.IsBold, run.IsItalic);
    }

    /// <summary>
    /// Creates the quad of a character. Returns false if the glyph will not be available before the next frame.
    /// </summary>
    public bool TryCreate(in FontGlyph fontGlyph, int source, float x, float baseline, out TextQuad quad)
    {
        int subpixel = (int)MathF.Floor(x * PixelsPerUnit * subpixelPositions + 0.5f);
        int subpixelPosition = subpixel & (subpixelPositions - 1);
        int pixel = (subpixel - subpixelPosition) / subpixelPositions;
        Glyph glyph = default;
        bool isAvailable =
            fontGlyph.Typeface is not { } typeface
            || GlyphAtlas.TryFind(typeface, key.ForGlyph(typeface, fontGlyph.Glyph, subpixelPosition), out glyph);
        quad = new(
            source,
            ToUnits(
                pixel + glyph.Left * imageScale,
                baseline + glyph.Bottom * imageScale,
                glyph.Width * imageScale,
                glyph.Height * imageScale
            ),
            new(glyph.X, glyph.Y, glyph.Width, glyph.Height),
            Run.Color
        );
        return isAvailable;
    }

    /// <summary>
    /// Creates an empty square for an icon, with the size of the text. The icon has its own colors and uses only the opacity of
    /// the text.
    /// </summary>
    public TextQuad CreateIcon(int source, float x, float bottom)
    {
        float length = MathF.Round(Run.Size * PixelsPerUnit);
        return new(
            source,
            ToUnits(MathF.Round(x * PixelsPerUnit), MathF.Round(bottom), length, length),
            default,
            Run.Color | 0xFFFFFF
        );
    }

    Rect ToUnits(float left, float bottom, float width, float height) =>
        new(origin.x + left * unitsPerPixel, origin.y + bottom * unitsPerPixel, width * unitsPerPixel, height * unitsPerPixel);
}
