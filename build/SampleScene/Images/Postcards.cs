/*
 * Paints six small landscapes from a table of color schemes, plus the three images for a scratch
 * card, each time All is read. DrawCard works from back to front: sky, sun or moon, three ranges
 * of hills, water with a reflection, a house and finally the frame, because each step covers parts
 * of the previous ones. The canvas has its origin at the upper left, and CreateTexture flips the
 * rows for the engine. CreateClouds writes its texels directly instead, so its texture is not set
 * to clamp.
 */
using Engine;
using SkiaSharp;
using static SampleScene.Images.VectorDrawing;

namespace SampleScene.Images;

/// <summary>
/// Draws postcards of the lake at different times of day, and the images of a scratch card: the foil, a brush and moving
/// clouds.
/// </summary>
static class Postcards
{
    const int Width = 300;
    const int Height = 200;
    const float Horizon = 128f;

    readonly record struct Scene(string Name, uint Sky, uint Horizon, uint Hills, uint Light, float X, float Y, float Size);

    static readonly Scene[] scenes =
    [
        new("dawn", 0xFF7C8FC4, 0xFFF7C9A8, 0xFF54617E, 0xFFFFE3B0, 70f, 96f, 15f),
        new("morning", 0xFF8CC4E8, 0xFFE6F1F0, 0xFF5F8F7A, 0xFFFFF6D8, 110f, 52f, 13f),
        new("noon", 0xFF3F93D8, 0xFFBFE3F2, 0xFF3F7F5A, 0xFFFFFBE8, 160f, 28f, 12f),
        new("storm", 0xFF3B4452, 0xFF8D97A0, 0xFF3A4746, 0xFFB9C1C6, 220f, 44f, 22f),
        new("evening", 0xFF5A4A86, 0xFFF59A62, 0xFF4B3A58, 0xFFFFD27A, 226f, 98f, 18f),
        new("night", 0xFF0D1530, 0xFF2C4070, 0xFF121C33, 0xFFEFF2FF, 214f, 40f, 11f),
    ];

    public static IEnumerable<Texture2D> All =>
        [
            .. scenes.Select(
                (scene, i) => CreateTexture(scene.Name, Width, Height, hasMipmaps: false, canvas => DrawCard(canvas, scene, i))
            ),
            CreateTexture("foil", 420, 280, hasMipmaps: false, DrawFoil),
            CreateTexture("brush", 56, 56, hasMipmaps: false, DrawBrush),
            CreateClouds(),
        ];

    static void DrawCard(SKCanvas canvas, Scene scene, int index)
    {
        using var paint = new SKPaint { IsAntialias = true };
        paint.Shader = CreateGradient(scene.Sky, scene.Horizon, 0f, Horizon);
        canvas.DrawRect(0f, 0f, Width, Horizon, paint);
        // The shader of a paint takes precedence over its color, so it has to be removed before
        // the flat colors below can show.
        paint.Shader = null;
        paint.Color = scene.Light;
        canvas.DrawCircle(scene.X, scene.Y, scene.Size, paint);
        for (int range = 0; range < 3; range++)
        {
            // The weights are 0.45, 0.72 and 0.99, so the farthest hills fade into the color of
            // the horizon and the nearest ones have almost the pure hill color.
            paint.Color = Mix(scene.Horizon, scene.Hills, 0.45f + range * 0.27f);
            using var hills = new SKPathBuilder();
            hills.MoveTo(0f, Horizon);
            for (int x = 0; x <= Width; x += 3)
            {
                // The index of the card shifts the phase, so each card has its own skyline. The
                // ridges lie around y = 86, 99 and 112 and vary by up to 18. Where the last one
                // dips to 130, below the horizon at 128, the water covers it.
                float slope = x * (0.021f + range * 0.008f) + index * 1.7f + range * 2.6f;
                hills.LineTo(x, Horizon - 42f + range * 13f - 13f * MathF.Sin(slope) - 5f * MathF.Sin(slope * 2.7f));
            }
            hills.LineTo(Width, Horizon);
            using SKPath path = hills.Detach();
            canvas.DrawPath(path, paint);
        }
        paint.Shader = CreateGradient(Mix(scene.Horizon, scene.Hills, 0.25f), Mix(scene.Sky, scene.Hills, 0.5f), Horizon, Height);
        canvas.DrawRect(0f, Horizon, Width, Height - Horizon, paint);
        paint.Shader = null;
        paint.Color = new SKColor(scene.Light).WithAlpha(150);
        for (int i = 0; i < 8; i++)
            canvas.DrawRoundRect(scene.X - 6f - i * 2.5f + i % 3 * 4f, Horizon + 5f + i * 8f, 12f + i * 5f, 2f, 1f, 1f, paint);
        uint wall = (uint)Mix(0xFFE9DCC0, scene.Hills, 0.35f),
            roof = (uint)Mix(0xFF9A4A35, scene.Hills, 0.35f);
        // The house moves by 31 pixels per card, from x = 32 to 187. Its base is at 106 + 24 =
        // 130, just below the horizon, so it has to be drawn after the water.
        Draw(
            canvas,
            32f + index * 31f,
            Horizon - 22f,
            1f,
            [new("M2 24 V12 H26 V24 Z", wall), new("M-1 13 L14 1 L29 13 Z", roof), new("M11 16 H17 V21 H11 Z", 0xFFFFDF8A)]
        );
        using var frame = new SKPaint
        {
            Style = SKPaintStyle.Stroke,
            StrokeWidth = 16f,
            Color = 0xFFF8F3E6,
        };
        // Half of the stroke lies outside the canvas, so the visible border is 8 pixels wide.
        canvas.DrawRect(0f, 0f, Width, Height, frame);
    }

    static void DrawFoil(SKCanvas canvas)
    {
        using var paint = new SKPaint { IsAntialias = true };
        paint.Shader = SKShader.CreateLinearGradient(
            new(0f, 0f),
            new(420f, 280f),
            [0xFFB9BEC6, 0xFFE9ECF0, 0xFFA9AFB8, 0xFFDDE1E6, 0xFF9FA6B0],
            SKShaderTileMode.Clamp
        );
        canvas.DrawRect(0f, 0f, 420f, 280f, paint);
        for (int y = 0; y < 5; y++)
        for (int x = 0; x < 7; x++)
            Draw(canvas, 14f + x * 58f + y % 2 * 20f, 12f + y * 54f, 1f, [new(StarPath, 0x60788290)]);
    }

    static void DrawBrush(SKCanvas canvas)
    {
        using var paint = new SKPaint { IsAntialias = true };
        // The brush is opaque up to 80% of its radius, about 22 pixels, and then fades out, which
        // gives it a soft edge.
        paint.Shader = SKShader.CreateRadialGradient(
            new(28f, 28f),
            27f,
            [0xFFFFFFFF, 0xFFFFFFFF, 0x00FFFFFF],
            [0f, 0.8f, 1f],
            SKShaderTileMode.Clamp
        );
        canvas.DrawCircle(28f, 28f, 27f, paint);
    }

    /// <summary>Draws clouds that tile seamlessly.</summary>
    static Texture2D CreateClouds()
    {
        const int Size = 128;
        var texture = new Texture2D(Size, Size, GraphicsFormat.R8G8B8A8_UNorm, mipChain: true) { name = "clouds" };
        for (int y = 0; y < Size; y++)
        for (int x = 0; x < Size; x++)
        {
            // The frequencies have to be integers. Moving by 128 pixels then adds whole turns to
            // the sine, so opposite edges match.
            float a =
                Wave(x, y, 1, 2, 0.3f) + Wave(x, y, 3, -1, 2.1f) + 0.5f * Wave(x, y, 5, 4, 4f) + 0.3f * Wave(x, y, -7, 9, 1f);
            float b = Wave(x, y, 2, -1, 1.3f) + Wave(x, y, 1, 3, 5.1f) + 0.5f * Wave(x, y, -4, 5, 2f);
            texture.SetPixel(x, y, new(0.5f + a * 0.18f, 0.5f + b * 0.2f, 0.5f));
        }
        return texture;

        static float Wave(int x, int y, int frequencyX, int frequencyY, float phase) =>
            MathF.Sin((x * frequencyX + y * frequencyY) * MathF.Tau / Size + phase);
    }

    static SKShader CreateGradient(SKColor topColor, SKColor bottomColor, float top, float bottom) =>
        SKShader.CreateLinearGradient(new(0f, top), new(0f, bottom), [topColor, bottomColor], SKShaderTileMode.Clamp);

    static SKColor Mix(SKColor a, SKColor b, float weight)
    {
        // The constructor with three channels returns an opaque color, so the alpha of both inputs
        // is dropped. The weight has to stay between 0 and 1 to keep the channels within a byte.
        return new(Channel(a.Red, b.Red), Channel(a.Green, b.Green), Channel(a.Blue, b.Blue));

        byte Channel(byte from, byte to) => (byte)(from + (to - from) * weight);
    }
}
