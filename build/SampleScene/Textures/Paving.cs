/*
 * Computes a 512 by 512 cobblestone surface, one texel at a time, in a lambda that the Surface
 * constructor calls from a parallel loop over the rows. The lambda must therefore depend on
 * nothing but u, v and its constants.
 */
using Engine;
using static SampleScene.Textures.Noise;
using static SampleScene.Textures.Surfaces;

namespace SampleScene.Textures;

/// <summary>What the village's way is paved with.</summary>
static class Paving
{
    /// <summary>Rounded field stones, trodden into the earth. The alpha leaves out the earth between them.</summary>
    public static Surface Cobbles() =>
        new(
            "Cobbles",
            512,
            (u, v) =>
            {
                float bend = Layers(u, v, 8, 2, 501) * 0.02f;
                var (nearest, second, id) = Cells(u + bend, v - bend, 13, 503);
                float stone = Ramp(0.05f, 0.28f, second - nearest);
                float grain = Layers(u, v, 40, 3, 507);
                float worn = Layers(u, v, 5, 3, 509);
                Color color = Mix(new(0.36f, 0.33f, 0.29f), new(0.6f, 0.55f, 0.47f), id * 0.55f + grain * 0.45f);
                color = Mix(color, new(0.35f, 0.29f, 0.2f), (1f - stone) * 0.8f);
                // Where stone is 0, the alpha is only 0.25 minus a fifth of worn, and the height
                // keeps just the grain.
                return new()
                {
                    Color = color with { a = Mathf.Clamp01(stone * 1.1f + 0.25f - worn * 0.2f) },
                    Height = stone * (0.016f + id * 0.006f) + grain * 0.002f,
                };
            }
        );
}
