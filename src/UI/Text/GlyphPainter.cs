using SkiaSharp;

namespace Engine.UI;

/// <summary>Draws single glyphs as coverage values, one byte for each pixel.</summary>
static unsafe class GlyphPainter
{
    /// <summary>
    /// The width of the empty border around each glyph. It keeps the edges smooth if the glyph is drawn between pixels.
    /// </summary>
    const int Border = 1;

    const float Slant = -0.2f;

    static readonly SKPaint paint = new() { IsAntialias = true, Color = SKColors.White };
    static readonly SKFont font = new() { LinearMetrics = true, Hinting = SKFontHinting.None };
    static byte[] pixels = [];

    /// <summary>Draws a glyph. <paramref name="rows"/> receives the pixels from bottom to top.</summary>
    /// <returns>
    /// The size of the image and its offset from the point at which the glyph is drawn. The area is empty for a blank glyph.
    /// </returns>
    public static RectInt Paint(Typeface typeface, GlyphKey key, out ReadOnlySpan<byte> rows)
    {
        rows = default;
        font.Typeface = typeface.Source;
        font.Size = key.Size;
        font.Embolden = key.IsBold;
        font.SkewX = key.IsItalic ? Slant : 0f;
        using SKPath? outline = font.GetGlyphPath(key.Glyph);
        if (outline is null || outline.IsEmpty)
            return default;
        float subpixelOffset = (float)key.SubpixelPosition / GlyphKey.SubpixelPositions;
        SKRect bounds = outline.TightBounds;
        int left = (int)MathF.Floor(bounds.Left + subpixelOffset) - Border;
        int top = (int)MathF.Floor(bounds.Top) - Border;
        int width = (int)MathF.Ceiling(bounds.Right + subpixelOffset) + Border - left;
        int height = (int)MathF.Ceiling(bounds.Bottom) + Border - top;
        if (pixels.Length < width * height)
            pixels = new byte[width * height];
        Array.Clear(pixels, 0, width * height);
        fixed (byte* target = pixels)
        {
            using var surface = SKSurface.Create(new SKImageInfo(width, height, SKColorType.Alpha8), (nint)target, width);
            // Textures start with the lowest row.
            surface.Canvas.Scale(1f, -1f);
            surface.Canvas.Translate(subpixelOffset - left, -top - height);
            surface.Canvas.DrawPath(outline, paint);
        }
        rows = pixels.AsSpan(0, width * height);
        return new(left, -top - height, width, height);
    }
}
