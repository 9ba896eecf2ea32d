using static SampleScene.Textures.Noise;
using static SampleScene.Textures.Surfaces;

namespace SampleScene.Textures;

/// <summary>
/// Creates the textures of clothes and hair. They are bright, because the vertex colors of the characters tint them.
/// </summary>
static class Fabrics
{
    const int Size = 512;

    /// <summary>Coarse linen, whose threads have different widths.</summary>
    public static Surface Cloth() =>
        new(
            "Cloth",
            Size,
            (u, v) =>
            {
                const int Threads = 64;
                float across = MathF.Abs(MathF.Sin(u * Threads * MathF.PI));
                float along = MathF.Abs(MathF.Sin(v * Threads * MathF.PI));
                bool isOver = ((int)(u * Threads) + (int)(v * Threads)) % 2 == 0;
                float thread = isOver ? across * (0.7f + 0.3f * along) : along * (0.7f + 0.3f * across);
                float thick = isOver ? Smooth(u, v, Threads, 5, 61) : Smooth(u, v, 5, Threads, 63);
                float light = 0.8f + thread * 0.12f + thick * 0.1f + Layers(u, v, 6, 3, 65) * 0.05f - 0.03f;
                return new()
                {
                    Color = new(light, light, light),
                    Height = thread * 0.0022f + thick * 0.0012f,
                    Smoothness = 0.12f,
                    Occlusion = 0.7f + thread * 0.3f,
                };
            }
        );

    public static Surface Leather() =>
        new(
            "Leather",
            Size,
            (u, v) =>
            {
                var (near, second, _) = Cells(u, v, 44, 71);
                float crease = Ramp(0f, 0.16f, second - near);
                float worn = Layers(u, v, 5, 4, 73);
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

    /// <summary>Vertical strands of hair.</summary>
    public static Surface Hair() =>
        new(
            "Hair",
            Size,
            (u, v) =>
            {
                float bend = Smooth(u, v, 6, 3, 81) * 0.03f;
                float strand = Smooth(u + bend, v, 120, 3, 83) * 0.6f + Smooth(u + bend, v, 46, 2, 85) * 0.4f;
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
