/*
 * Defines cloth, leather and hair as functions that compute one texel from its position (u, v).
 * Each function first derives a few pattern values from sines or noise, then uses them for color,
 * height and occlusion together, so that raised parts are also lighter and less occluded. The
 * three color channels are equal, which leaves the hue to the tint.
 */
using static SampleScene.Textures.Noise;
using static SampleScene.Textures.SurfaceTextures;

namespace SampleScene.Textures;

/// <summary>
/// Creates the textures of clothes and hair. They are bright, because the vertex colors of the characters tint them.
/// </summary>
static class Fabrics
{
    const int Size = 512;

    /// <summary>Creates coarse linen, whose threads have different widths.</summary>
    public static SurfaceTexels CreateCloth() =>
        new(
            "Cloth",
            Size,
            (u, v) =>
            {
                const int Threads = 64;
                // Each profile is 0 at the borders between threads and 1 in the middle of a
                // thread.
                float horizontalThread = MathF.Abs(MathF.Sin(u * Threads * MathF.PI));
                float verticalThread = MathF.Abs(MathF.Sin(v * Threads * MathF.PI));
                bool isOver = ((int)(u * Threads) + (int)(v * Threads)) % 2 == 0;
                // Cells alternate like a checkerboard. Because the number of threads is even, the
                // pattern continues across the texture's edges. For example, u * Threads = 10.5
                // and v * Threads = 4 give an even sum, so thread is 1 * 0.7 = 0.7.
                float thread = isOver
                    ? horizontalThread * (0.7f + 0.3f * verticalThread)
                    : verticalThread * (0.7f + 0.3f * horizontalThread);
                // The counts 64 and 5 swap with the thread direction, so the variation follows
                // whichever thread is on top.
                float thickness = isOver ? GetSmooth(u, v, Threads, 5, 61) : GetSmooth(u, v, 5, Threads, 63);
                float light = 0.8f + thread * 0.12f + thickness * 0.1f + GetFractal(u, v, 6, 3, 65) * 0.05f - 0.03f;
                return new()
                {
                    Color = new(light, light, light),
                    Height = thread * 0.0022f + thickness * 0.0012f,
                    Smoothness = 0.12f,
                    Occlusion = 0.7f + thread * 0.3f,
                };
            }
        );

    public static SurfaceTexels CreateLeather() =>
        new(
            "Leather",
            Size,
            (u, v) =>
            {
                var (nearest, second, _) = GetCellular(u, v, 44, 71);
                // Despite its name, this is 0 on the border between two cells, where both
                // distances are equal, and 1 once they differ by 0.16. Borders therefore become
                // dark and low.
                float crease = SmoothStep(0f, 0.16f, second - nearest);
                float worn = GetFractal(u, v, 5, 4, 73);
                float light = 0.72f + crease * 0.1f + worn * 0.22f;
                return new()
                {
                    Color = new(light, light, light),
                    Height = crease * 0.0012f + worn * 0.002f,
                    Smoothness = 0.35f + worn * 0.15f,
                    Occlusion = 0.8f + crease * 0.2f,
                };
            }
        );

    /// <summary>Creates vertical strands of hair.</summary>
    public static SurfaceTexels CreateHair() =>
        new(
            "Hair",
            Size,
            (u, v) =>
            {
                float bend = GetSmooth(u, v, 6, 3, 81) * 0.03f;
                // Both layers use the same bend, so fine and coarse strands curve together. The
                // weights add up to 1.
                float strand = GetSmooth(u + bend, v, 120, 3, 83) * 0.6f + GetSmooth(u + bend, v, 46, 2, 85) * 0.4f;
                float light = 0.6f + strand * 0.4f;
                return new()
                {
                    Color = new(light, light, light),
                    Height = strand * 0.005f,
                    Smoothness = 0.42f,
                    Occlusion = 0.55f + strand * 0.45f,
                };
            }
        );
}
