using SkiaSharp;

namespace Engine.UI;

/// <summary>Draws single letters, as how much of each pixel they cover.</summary>
static unsafe class GlyphPainter
{
    /// <summary>Around each letter a pixel stays empty, so that its edge is smooth where it is drawn between pixels.</summary>
    const int Border = 1;

    const float Slant = -0.2f;

    static readonly SKPaint paint = new() { IsAntialias = true, Color = SKColors.White };
    static readonly SKFont font = new() { LinearMetrics = true, Hinting = SKFontHinting.None };
    static byte[] pixels = [];

    /// <summary>The rows of a letter from the bottom up, and where its picture lies from the point at which the letter is placed.</summary>
    /// <returns>An empty area for a letter without any ink.</returns>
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
        float shift = (float)key.Phase / GlyphKey.Phases;
        SKRect ink = outline.TightBounds;
        int left = (int)MathF.Floor(ink.Left + shift) - Border;
        int top = (int)MathF.Floor(ink.Top) - Border;
        int width = (int)MathF.Ceiling(ink.Right + shift) + Border - left;
        int height = (int)MathF.Ceiling(ink.Bottom) + Border - top;
        if (pixels.Length < width * height)
            pixels = new byte[width * height];
        Array.Clear(pixels, 0, width * height);
        fixed (byte* target = pixels)
        {
            using var surface = SKSurface.Create(new SKImageInfo(width, height, SKColorType.Alpha8), (nint)target, width);
            // Upside down, as textures are.
            surface.Canvas.Scale(1f, -1f);
            surface.Canvas.Translate(shift - left, -top - height);
            surface.Canvas.DrawPath(outline, paint);
        }
        rows = pixels.AsSpan(0, width * height);
        return new(left, -top - height, width, height);
    }
}
