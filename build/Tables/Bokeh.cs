using Engine;

namespace Tables;

/// <summary>
/// Creates the shape of a point light that is out of focus: a disc with six soft corners and a slightly brighter edge.
/// </summary>
static class Bokeh
{
    const int Size = 64;

    public static Texture2D CreateTexture()
    {
        var texture = new Texture2D(Size, Size, GraphicsFormat.R8_UNorm) { wrapMode = TextureWrapMode.Clamp };
        var pixels = new Color[Size * Size];
        for (int i = 0; i < pixels.Length; i++)
        {
            float x = (i % Size + 0.5f) * 2f / Size - 1f;
            float y = (i / Size + 0.5f) * 2f / Size - 1f;
            float angle = MathF.Atan2(y, x);
            float corner = MathF.PI / 6f;
            float side = MathF.Cos(corner) / MathF.Cos(Mathf.Repeat(angle, 2f * corner) - corner);
            float distance = MathF.Sqrt(x * x + y * y) / (0.94f * MathF.Sqrt(side));
            float edge = Mathf.Clamp01((1f - distance) * 12f);
            pixels[i] = new(edge * (0.7f + 0.3f * distance * distance * distance), 0f, 0f);
        }
        texture.SetPixels(pixels);
        return texture;
    }
}
