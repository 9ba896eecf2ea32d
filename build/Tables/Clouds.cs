using Engine;

namespace Tables;

/// <summary>
/// Creates the cloud map: the red channel contains the large shapes, the green channel the details. Both tile seamlessly.
/// Gradient noise is used because no rows and columns are visible in it, and 16 bits because the sky strongly magnifies the
/// texture.
/// </summary>
static class Clouds
{
    const int Size = 512;

    public static Texture2D CreateTexture()
    {
        var texture = new Texture2D(Size, Size, GraphicsFormat.R16G16_UNorm) { wrapMode = TextureWrapMode.Repeat };
        var pixels = new Color[Size * Size];
        for (int y = 0; y < Size; y++)
        for (int x = 0; x < Size; x++)
        {
            var (u, v) = ((x + 0.5f) / Size, (y + 0.5f) / Size);
            float bend = GetFractalNoise(u, v, 3, 2, 7) * 0.06f;
            float shape = GetFractalNoise(u + bend, v - bend, 4, 6, 1);
            // Rounded tops with creases between them.
            float billows = 1f - MathF.Abs(GetFractalNoise(u - bend, v + bend, 8, 2, 23));
            pixels[y * Size + x] = new(
                Mathf.Clamp01(0.5f + shape * 0.6f),
                Mathf.Clamp01(billows * 0.7f + GetFractalNoise(u, v, 16, 4, 31) * 0.35f),
                0f
            );
        }
        texture.SetPixels(pixels);
        return texture;
    }

    /// <summary>
    /// Returns the sum of several octaves of noise, about -1 to 1. Each octave has twice the frequency and half the amplitude.
    /// </summary>
    static float GetFractalNoise(float u, float v, int cells, int octaves, int seed)
    {
        float sum = 0f;
        for (int i = 0; i < octaves; i++)
            sum += GetGradientNoise(u * (cells << i), v * (cells << i), cells << i, seed + i) / (1 << i);
        return sum;
    }

    /// <summary>
    /// Returns gradient noise: each corner of a cell has a random gradient, and the values between corners are interpolated
    /// smoothly.
    /// </summary>
    static float GetGradientNoise(float x, float y, int cells, int seed)
    {
        var (column, row) = ((int)MathF.Floor(x), (int)MathF.Floor(y));
        var (s, t) = (x - column, y - row);
        float low = Mathf.Lerp(Corner(0, 0), Corner(1, 0), Ease(s));
        float high = Mathf.Lerp(Corner(0, 1), Corner(1, 1), Ease(s));
        return Mathf.Lerp(low, high, Ease(t)) * 1.4f;

        float Corner(int i, int j)
        {
            uint hash = (uint)((column + i + cells) % cells) * 0x9E3779B1u;
            hash = (hash ^ (uint)((row + j + cells) % cells) * 0x85EBCA77u ^ (uint)seed * 0xC2B2AE3Du) * 0x2C1B3C6Du;
            hash = (hash ^ hash >> 15) * 0x297A2D39u;
            var (sin, cos) = MathF.SinCos((hash >> 8) * (2f * MathF.PI / (1 << 24)));
            return (s - i) * cos + (t - j) * sin;
        }
    }

    static float Ease(float t) => t * t * t * (t * (t * 6f - 15f) + 10f);
}
