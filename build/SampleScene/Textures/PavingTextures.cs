/*
 * Computes color, opacity and height of cobbles and of a rutted track, each in a lambda from a
 * point to a texel. The SurfaceTexels constructor calls the lambda from a parallel loop, so it
 * must not write shared state. Noise is first shaped into masks, which then steer color, alpha and
 * height together.
 */
using Engine;
using static SampleScene.Textures.Noise;
using static SampleScene.Textures.SurfaceTextures;

namespace SampleScene.Textures;

/// <summary>Creates the textures of paths and roads.</summary>
static class PavingTextures
{
    /// <summary>Creates rounded cobblestones in earth. The earth between them is transparent.</summary>
    public static SurfaceTexels CreateCobbles() =>
        new(
            "Cobbles",
            512,
            (u, v) =>
            {
                float bend = GetFractal(u, v, 8, 2, 501) * 0.02f;
                // The shifted coordinates can leave the unit square, such as u = 1.02, but the
                // cell indices wrap and bend itself repeats, so the edges still meet.
                var (nearest, second, id) = GetCellular(u + bend, v - bend, 13, 503);
                // The distances are equal on a border between two cells, so the difference is 0
                // there. Up to 0.05 it is earth, from 0.28 on full stone.
                float stone = SmoothStep(0.05f, 0.28f, second - nearest);
                float grain = GetFractal(u, v, 40, 3, 507);
                float worn = GetFractal(u, v, 5, 3, 509);
                Color color = Mix(new(0.36f, 0.33f, 0.29f), new(0.6f, 0.55f, 0.47f), id * 0.55f + grain * 0.45f);
                color = Mix(color, new(0.35f, 0.29f, 0.2f), (1f - stone) * 0.8f);
                return new()
                {
                    Color = color with { a = Mathf.Clamp01(stone * 1.1f + 0.25f - worn * 0.2f) },
                    Height = stone * (0.016f + id * 0.006f) + grain * 0.002f,
                };
            }
        );

    /// <summary>
    /// Creates gravel with two ruts, which are parallel to the v axis. The grass at the center and next to the gravel is
    /// transparent.
    /// </summary>
    public static SurfaceTexels CreateTrack() =>
        new(
            "Track",
            512,
            (u, v) =>
            {
                float lateralDistance = MathF.Abs(u - 0.5f + (GetFractal(u, v, 3, 3, 541) - 0.5f) * 0.08f);
                float grain = GetFractal(u, v, 60, 3, 543);
                float pebbles = SmoothStep(0.42f, 0.2f, GetCellular(u, v, 44, 545).nearest);
                float rut = SmoothStep(0.12f, 0.03f, MathF.Abs(lateralDistance - 0.2f));
                float grass = SmoothStep(0.085f, 0.03f, lateralDistance) * 0.75f + SmoothStep(0.34f, 0.46f, lateralDistance);
                Color color = Mix(
                    new(0.47f, 0.39f, 0.29f),
                    new(0.62f, 0.55f, 0.44f),
                    grain * 0.7f + pebbles * 0.4f - rut * 0.25f
                );
                // Gravel without grass gets an alpha of 1.15, clamped to 1. Full grass at the side
                // gets -0.15 or less, clamped to 0.
                return new()
                {
                    Color = color with { a = Mathf.Clamp01(1.15f - grass * 1.3f - (1f - grain) * grass) },
                    Height = pebbles * 0.004f * (1f - rut) + grain * 0.003f - rut * 0.012f,
                };
            }
        );
}
