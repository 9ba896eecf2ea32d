using Engine;
using SkiaSharp;
using static SampleScene.Images.VectorDrawing;

namespace SampleScene.Images;

/// <summary>Draws the notes for the notice board of the village, and the shadow behind its title.</summary>
static class NoticeBoardImages
{
    public static IEnumerable<Texture2D> All =>
        [
            CreateTexture("paper", 256, 320, hasMipmaps: false, canvas => Draw(canvas, 0f, 0f, 1f, paper)),
            CreateTexture("pin", 64, 64, hasMipmaps: false, canvas => Draw(canvas, 0f, 0f, 2f, pin)),
        ];

    public static Texture2D TitleShadow => CreateTexture("shade", 256, 64, hasMipmaps: false, DrawShadow);

    static readonly Stroke[] paper =
    [
        new("M5 9 L70 6 L140 9 L250 5 L252 110 L249 200 L253 314 L180 317 L110 313 L4 316 L7 190 L3 100 Z", 0x50201408),
        new("M4 6 L70 3 L140 6 L248 2 L250 110 L247 200 L251 310 L180 313 L110 309 L3 312 L6 190 L2 100 Z", 0xFFF1E7CC),
        new("M4 6 L70 3 L140 6 L248 2 L250 110 L247 200 L251 310 L180 313 L110 309 L3 312 L6 190 L2 100 Z", 0xFFCDBB93, 2f),
    ];

    static readonly Stroke[] pin =
    [
        new(GetCirclePath(17.5f, 18.5f, 9f), 0x60201408),
        .. CreateOutlined(GetCirclePath(15f, 14f, 9f), 0xFFC8372F),
        new("M10 13 Q11 9 15 8.5", 0xFFF2A79F, 2f),
    ];

    /// <summary>Draws a shadow that is darkest at the center of the left edge and transparent at the other edges.</summary>
    static void DrawShadow(SKCanvas canvas)
    {
        using var paint = new SKPaint();
        for (int y = 0; y < 64; y++)
        for (int x = 0; x < 256; x++)
        {
            float verticalFade = MathF.Sin(MathF.PI * (y + 0.5f) / 64f);
            float horizontalFade = 0.5f + 0.5f * MathF.Cos(MathF.PI * x / 255f);
            paint.Color = new SKColor(12, 18, 24, (byte)(170f * verticalFade * horizontalFade));
            canvas.DrawPoint(x, y, paint);
        }
    }
}
