using Engine;
using static SampleScene.Textures.Noise;
using static SampleScene.Textures.Surfaces;

namespace SampleScene.Pictures;

/// <summary>
/// Draws the particles of smoke and fire. Each sheet has four variants, so that adjacent particles look different.
/// </summary>
static class Puffs
{
    const int Size = 256;

    public static IEnumerable<Texture2D> All => [Paint("Smoke", Smoke), Paint("Flame", Flame), Paint("Glow", Glow)];

    /// <summary>A cloud that is thinner toward the edge.</summary>
    static float Smoke(float x, float y, int number)
    {
        float u = x * 0.5f + 0.5f,
            v = y * 0.5f + 0.5f;
        float billows = Layers(u, v, 4, 5, 300 + number * 7);
        float bend = Layers(u, v, 3, 2, 350 + number * 7) - 0.5f;
        float away = MathF.Sqrt(x * x + y * y) * (1f + bend * 0.7f);
        float body = Ramp(0.95f, 0.15f, away + (0.5f - billows) * 0.9f);
        return body * Ramp(1f, 0.75f, MathF.Sqrt(x * x + y * y)) * (0.55f + billows * 0.45f);
    }

    /// <summary>A flame that leans to the side and has a ragged tip.</summary>
    static float Flame(float x, float y, int number)
    {
        float height = (y + 0.9f) / 1.8f;
        float lean = (Layers(0.5f, height * 0.5f, 4, 2, 400 + number * 5) - 0.5f) * height * 1.4f;
        float breadth = 0.62f * MathF.Sqrt(Mathf.Clamp01(height * 3f)) * MathF.Pow(Mathf.Clamp01(1f - height), 0.7f);
        float tears = (Layers(x * 0.5f + 0.5f, y * 0.35f + 0.5f, 5, 4, 450 + number * 5) - 0.5f) * height * 0.9f;
        float edge = breadth - MathF.Abs(x - lean) + tears * 0.5f;
        return Ramp(0f, 0.38f, edge) * Ramp(0f, 0.12f, height) * Ramp(1f, 0.85f, height);
    }

    static float Glow(float x, float y, int number) => MathF.Pow(Mathf.Clamp01(1f - MathF.Sqrt(x * x + y * y)), 2f);

    /// <param name="opacity">
    /// Returns the opacity at a position from -1 to 1. The last parameter is the index of the variant.
    /// </param>
    static Texture2D Paint(string name, Func<float, float, int, float> opacity)
    {
        var texture = new Texture2D(Size * 2, Size * 2, mipChain: true)
        {
            name = name,
            wrapMode = TextureWrapMode.Clamp,
            filterMode = FilterMode.Trilinear,
        };
        var colors = new Color[Size * 2 * Size * 2];
        Parallel.For(
            0,
            Size * 2,
            row =>
            {
                for (int column = 0; column < Size * 2; column++)
                {
                    float x = (column % Size + 0.5f) / Size * 2f - 1f;
                    float y = (row % Size + 0.5f) / Size * 2f - 1f;
                    colors[row * Size * 2 + column] = new(1f, 1f, 1f, opacity(x, y, column / Size + row / Size * 2));
                }
            }
        );
        texture.SetPixels(colors);
        return texture;
    }
}
