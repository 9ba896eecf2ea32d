namespace Engine.UI;

/// <summary>
/// Draws the letters of a run as the screen needs them: in their size there and right on its pixels, so that they are sharp. Heights are
/// in pixels above the lower edge of the place, ways along the line in units.
/// </summary>
readonly ref struct TextPen
{
    public readonly TextRun Run;
    public readonly Font Font;
    public readonly float PixelsPerUnit;

    readonly GlyphKey key;
    readonly Vector2 corner;
    readonly float unitsPerPixel;

    /// <summary>Other than 1 only for letters too small or too large to be drawn in their size.</summary>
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

    /// <summary>The answer is false when the letter will only be there in the next frame.</summary>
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

    /// <summary>A free square as large as the letters. Icons have colours of their own and only fade with the text.</summary>
    public TextQuad Icon(int source, float x, float bottom)
    {
        float edge = MathF.Round(Run.Size * PixelsPerUnit);
        return new(source, Area(MathF.Round(x * PixelsPerUnit), MathF.Round(bottom), edge, edge), default, Run.Color | 0xFFFFFF);
    }

    Rect Area(float left, float bottom, float width, float height) =>
        new(corner.x + left * unitsPerPixel, corner.y + bottom * unitsPerPixel, width * unitsPerPixel, height * unitsPerPixel);
}
