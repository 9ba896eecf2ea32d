using Engine;
using SampleScene.Textures;
using static SampleScene.Textures.SurfaceTextures;

namespace SampleScene.Scenery;

/// <summary>
/// Paints the colors of the entire terrain as seen from above. The tiling textures of the terrain add the details. The alpha
/// channel contains the height above the water: see <see cref="EncodeHeight"/>.
/// </summary>
static class TerrainColorMap
{
    const int Size = 1024;

    static readonly Color lush = new(0.19f, 0.26f, 0.11f);
    static readonly Color fresh = new(0.28f, 0.33f, 0.14f);
    static readonly Color dry = new(0.42f, 0.39f, 0.23f);
    static readonly Color trodden = new(0.42f, 0.37f, 0.21f);
    static readonly Color earth = new(0.47f, 0.37f, 0.26f);
    static readonly Color cobbles = new(0.46f, 0.42f, 0.35f);
    static readonly Color stone = new(0.44f, 0.41f, 0.37f);
    static readonly Color moss = new(0.33f, 0.35f, 0.2f);
    static readonly Color sand = new(0.74f, 0.66f, 0.5f);
    static readonly Color wetSand = new(0.47f, 0.39f, 0.28f);
    static readonly Color silt = new(0.3f, 0.29f, 0.2f);

    public static SurfaceTexels Paint(SceneBuilder builder)
    {
        float[] light = CreateLightMap(builder);
        return new(
            "Land",
            Size,
            (u, v) =>
            {
                float x = (u - 0.5f) * Terrain.Size;
                float z = (v - 0.5f) * Terrain.Size;
                float height = Terrain.GetHeight(x, z);
                Color cover = Terrain.GetGroundTypes(x, z);
                float fine = Noise.GetFractal(u, v, 130, 4, 401);
                Color color = Mix(GetGrassColor(u, v, x, z, height, fine), earth * (0.85f + fine * 0.3f), cover.r);
                color = Mix(
                    color,
                    Mix(stone * (0.75f + fine * 0.5f), moss, SmoothStep(0.5f, 0.7f, Noise.GetFractal(u, v, 60, 3, 403))),
                    cover.g
                );
                color = Mix(color, GetShoreColor(height, fine), cover.b);
                color = Mix(color, cobbles * (0.9f + fine * 0.2f), PathPaving.GetStoneCoverage(x, z) * 0.8f);
                color *= light[(int)(v * Size) * Size + (int)(u * Size)];
                return new() { Color = color with { a = EncodeHeight(MathF.Max(height, GetBoulderTop(builder, x, z))) } };
            }
        );
    }

    /// <summary>Returns the height of the highest boulder at a position, or float.MinValue if there is none.</summary>
    public static float GetBoulderTop(SceneBuilder builder, float x, float z)
    {
        float top = float.MinValue;
        foreach (var (center, size) in builder.Boulders)
        {
            float relativeDistance = (new Vector2(x, z) - new Vector2(center.x, center.z)).magnitude / size;
            if (relativeDistance < 1f)
                top = MathF.Max(top, center.y + size * 0.7f * MathF.Sqrt(1f - relativeDistance * relativeDistance));
        }
        return top;
    }

    /// <summary>
    /// Encodes a height: 0.5 is the water surface, 0 and 1 are 4 units below and above it. The precision is highest at the
    /// surface. The shader Objects/Water converts the value back to a depth.
    /// </summary>
    public static float EncodeHeight(float height) =>
        0.5f + 0.5f * MathF.Sign(height) * MathF.Sqrt(MathF.Min(MathF.Abs(height) / 4f, 1f));

    static Color GetGrassColor(float u, float v, float x, float z, float height, float fine)
    {
        float coarse = Noise.GetFractal(u, v, 9, 3, 405);
        float patches = Noise.GetFractal(u, v, 38, 4, 407);
        Color color = Mix(lush, fresh, SmoothStep(0.3f, 0.7f, patches * 0.7f + fine * 0.3f));
        color = Mix(
            color,
            dry,
            SmoothStep(0.45f, 0.75f, coarse * 0.6f + patches * 0.4f + height * 0.004f) * (0.4f + fine * 0.6f)
        );
        return Mix(color, trodden, SmoothStep(6f, 1.5f, Terrain.GetDistanceToPath(x, z) + fine * 4f) * 0.6f);
    }

    /// <summary>Returns the color of the shore: sand, which is darker where it is wet, and silt in deep water.</summary>
    static Color GetShoreColor(float height, float fine)
    {
        Color color = Mix(wetSand, sand, SmoothStep(0.1f, 0.45f, height + fine * 0.2f));
        return Mix(color, silt, SmoothStep(-0.4f, -2.5f, height - fine)) * (0.88f + fine * 0.24f);
    }

    static float[] CreateLightMap(SceneBuilder builder)
    {
        var light = new float[Size * Size];
        light.AsSpan().Fill(1f);
        foreach (var (center, radius, darkness) in builder.ShadedAreas)
        {
            int GetTexel(float position) => Math.Clamp((int)((position / Terrain.Size + 0.5f) * Size), 0, Size - 1);
            for (int row = GetTexel(center.y - radius); row <= GetTexel(center.y + radius); row++)
            {
                for (int column = GetTexel(center.x - radius); column <= GetTexel(center.x + radius); column++)
                {
                    Vector2 position =
                        new Vector2(column + 0.5f, row + 0.5f) * (Terrain.Size / Size) - Vector2.one * Terrain.HalfSize;
                    light[row * Size + column] *=
                        1f - darkness * SmoothStep(radius, radius * 0.2f, (position - center).magnitude);
                }
            }
        }
        return light;
    }
}
