using Engine;
using static SampleScene.Textures.Noise;
using static SampleScene.Textures.SurfaceTextures;

namespace SampleScene.Images;

/// <summary>
/// Draws the particles of smoke and fire. Each sheet has four variants, so that adjacent particles look different.
/// </summary>
static class ParticleSheets
{
    const int Size = 256;

    public static IEnumerable<Texture2D> All =>
        [CreateSheet("Smoke", GetSmokeOpacity), CreateSheet("Flame", GetFlameOpacity), CreateSheet("Glow", GetGlowOpacity)];

    /// <summary>Returns the opacity of a cloud that is thinner toward the edge.</summary>
    static float GetSmokeOpacity(float x, float y, int variant)
    {
        float u = x * 0.5f + 0.5f,
            v = y * 0.5f + 0.5f;
        float billows = GetFractal(u, v, 4, 5, 300 + variant * 7);
        float bend = GetFractal(u, v, 3, 2, 350 + variant * 7) - 0.5f;
        float distance = MathF.Sqrt(x * x + y * y) * (1f + bend * 0.7f);
        float density = SmoothStep(0.95f, 0.15f, distance + (0.5f - billows) * 0.9f);
        return density * SmoothStep(1f, 0.75f, MathF.Sqrt(x * x + y * y)) * (0.55f + billows * 0.45f);
    }

    /// <summary>Returns the opacity of a flame that leans to the side and has a ragged tip.</summary>
    static float GetFlameOpacity(float x, float y, int variant)
    {
        float height = (y + 0.9f) / 1.8f;
        float lean = (GetFractal(0.5f, height * 0.5f, 4, 2, 400 + variant * 5) - 0.5f) * height * 1.4f;
        float halfWidth = 0.62f * MathF.Sqrt(Mathf.Clamp01(height * 3f)) * MathF.Pow(Mathf.Clamp01(1f - height), 0.7f);
        float tears = (GetFractal(x * 0.5f + 0.5f, y * 0.35f + 0.5f, 5, 4, 450 + variant * 5) - 0.5f) * height * 0.9f;
        float edge = halfWidth - MathF.Abs(x - lean) + tears * 0.5f;
        return SmoothStep(0f, 0.38f, edge) * SmoothStep(0f, 0.12f, height) * SmoothStep(1f, 0.85f, height);
    }

    static float GetGlowOpacity(float x, float y, int variant) => MathF.Pow(Mathf.Clamp01(1f - MathF.Sqrt(x * x + y * y)), 2f);

    /// <param name="opacity">
    /// Returns the opacity at a position from -1 to 1. The last parameter is the index of the variant.
    /// </param>
    static Texture2D CreateSheet(string name, Func<float, float, int, float> opacity)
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
