namespace Engine.UI;

/// <summary>
/// Creates the quads of a run. Glyphs are drawn in their size on the screen and aligned to its pixels, so that they are sharp.
/// Heights are in pixels above the lower edge of the area, horizontal positions are in units.
/// </summary>
readonly ref struct TextPen
{
    public readonly TextRun Run;
    public readonly Font Font;
    public readonly float PixelsPerUnit;

    readonly GlyphKey key;
    readonly Vector2 corner;
    readonly float unitsPerPixel;

    /// <summary>
    /// The scale of the glyph images. It is 1 except for texts that are too small or too large to be drawn in their size.
    /// </summary>
    readonly float stretch;
    readonly int phases;

    public TextPen(in TextRun run, in TextSettings settings)
    {
        Run = run;
        Font = settings.Font;
        PixelsPerUnit = settings.PixelsPerUnit;
        corner = settings.Place.position;
        unitsPerPixel = 1f / PixelsPerUnit;
        float size = run.Size * PixelsPerUnit;
        float drawn = GlyphKey.Quantized(size, out bool isLimit);
        stretch = isLimit ? size / drawn : 1f;
        phases = drawn <= GlyphKey.LargestPhased ? GlyphKey.Phases : 1;
        key = GlyphKey.Of(drawn, run.IsBold, run.IsItalic);
    }

    /// <summary>
    /// Creates the quad of a character. Returns false if the glyph will not be available before the next frame.
    /// </summary>
    public bool TryDraw(in Letter letter, int source, float x, float foot, out TextQuad quad)
    {
        int step = (int)MathF.Floor(x * PixelsPerUnit * phases + 0.5f);
        int phase = step & (phases - 1);
        int pixel = (step - phase) / phases;
        Glyph glyph = default;
        bool isThere =
            letter.Typeface is not { } typeface
            || GlyphAtlas.TryFind(typeface, key.With(typeface, letter.Glyph, phase), out glyph);
        quad = new(
            source,
            Area(pixel + glyph.Left * stretch, foot + glyph.Bottom * stretch, glyph.Width * stretch, glyph.Height * stretch),
            new(glyph.X, glyph.Y, glyph.Width, glyph.Height),
            Run.Color
        );
        return isThere;
    }

    /// <summary>
    /// Creates an empty square for an icon, with the size of the text. The icon has its own colors and uses only the opacity of
    /// the text.
    /// </summary>
    public TextQuad Icon(int source, float x, float bottom)
    {
        float edge = MathF.Round(Run.Size * PixelsPerUnit);
        return new(source, Area(MathF.Round(x * PixelsPerUnit), MathF.Round(bottom), edge, edge), default, Run.Color | 0xFFFFFF);
    }

    Rect Area(float left, float bottom, float width, float height) =>
        new(corner.x + left * unitsPerPixel, corner.y + bottom * unitsPerPixel, width * unitsPerPixel, height * unitsPerPixel);
}
