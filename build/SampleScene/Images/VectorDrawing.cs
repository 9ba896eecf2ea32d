using Engine;
using SkiaSharp;

namespace SampleScene.Images;

/// <summary>A filled area or a line of a drawing.</summary>
/// <param name="Path">The outline as an SVG path.</param>
/// <param name="Width">The width of the line, or 0 for a filled area.</param>
readonly record struct Stroke(string Path, uint Color, float Width = 0f);

/// <summary>Functions for flat vector drawings, as used in the UI.</summary>
static class VectorDrawing
{
    public const uint OutlineColor = 0xFF3A2A20;

    /// <summary>The outline of a star, 32 units wide including margins.</summary>
    public const string StarPath =
        "M16 4 L19.5 12 L28.4 13 L21.6 18.8 L23.6 27.5 L16 22.9 L8.4 27.5 L10.4 18.8 L3.6 13 L12.5 12 Z";

    /// <summary>Returns a filled area with an outline.</summary>
    public static Stroke[] CreateOutlined(string path, uint color) => [new(path, color), new(path, OutlineColor, 1.5f)];

    public static string GetCirclePath(float x, float y, float radius) =>
        FormattableString.Invariant(
            $"M{x - radius} {y} a{radius} {radius} 0 1 0 {2f * radius} 0 a{radius} {radius} 0 1 0 {-2f * radius} 0 Z"
        );

    /// <summary>Draws strokes into a part of an image.</summary>
    /// <param name="scale">The number of pixels per unit of the drawing.</param>
    public static void Draw(SKCanvas canvas, float x, float y, float scale, IEnumerable<Stroke> strokes)
    {
        using var paint = new SKPaint
        {
            IsAntialias = true,
            StrokeCap = SKStrokeCap.Round,
            StrokeJoin = SKStrokeJoin.Round,
        };
        canvas.Save();
        canvas.Translate(x, y);
        canvas.Scale(scale);
        foreach (Stroke stroke in strokes)
        {
            using SKPath path = SKPath.ParseSvgPathData(stroke.Path)!;
            paint.Style = stroke.Width > 0f ? SKPaintStyle.Stroke : SKPaintStyle.Fill;
            paint.StrokeWidth = stroke.Width;
            paint.Color = stroke.Color;
            canvas.DrawPath(path, paint);
        }
        canvas.Restore();
    }

    /// <summary>Returns a drawing as a texture for the UI.</summary>
    public static Texture2D CreateTexture(string name, int width, int height, bool hasMipmaps, Action<SKCanvas> draw)
    {
        using var bitmap = new SKBitmap(width, height, SKColorType.Rgba8888, SKAlphaType.Premul);
        using (var canvas = new SKCanvas(bitmap))
            draw(canvas);
        var texture = new Texture2D(width, height, mipChain: hasMipmaps)
        {
            name = name,
            wrapMode = TextureWrapMode.Clamp,
            filterMode = hasMipmaps ? FilterMode.Trilinear : FilterMode.Bilinear,
        };
        for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
        {
            SKColor color = bitmap.GetPixel(x, height - 1 - y);
            // Use the color of the lines for transparent pixels. Otherwise, filtering would add a dark border to the lines.
            if (color.Alpha == 0)
                color = new SKColor(OutlineColor).WithAlpha(0);
            texture.SetPixel(x, y, new(color.Red / 255f, color.Green / 255f, color.Blue / 255f, color.Alpha / 255f));
        }
        return texture;
    }
}
