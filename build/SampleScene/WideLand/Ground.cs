using Engine;
using LandTiles;
using SampleScene.Textures;

namespace SampleScene.WideLand;

/// <summary>Creates the terrain materials of the open world: the color map of each chunk and its ground types.</summary>
sealed class Ground(Relief relief, Material village)
{
    /// <summary>The side length in texels of the map of the entire terrain.</summary>
    const int MapSide = 1024;

    static readonly int side = Relief.Cut.ChunkSize + 2 * LandCut.Border;

    static readonly Color meadow = new(0.27f, 0.33f, 0.14f);
    static readonly Color pasture = new(0.4f, 0.4f, 0.21f);
    static readonly Color heath = new(0.36f, 0.33f, 0.2f);
    static readonly Color stone = new(0.45f, 0.42f, 0.38f);
    static readonly Color scree = new(0.55f, 0.51f, 0.45f);
    static readonly Color sand = new(0.72f, 0.64f, 0.49f);
    static readonly Color silt = new(0.3f, 0.29f, 0.2f);

    /// <summary>Creates the color map of the entire terrain. The alpha channel contains the height above the water.</summary>
    public Texture2D Map()
    {
        const float Texel = (float)Relief.Size / MapSide;
        var colors = new Color[MapSide * MapSide];
        Parallel.For(
            0,
            colors.Length,
            i =>
            {
                var (x, z) = ((i % MapSide + 0.5f) * Texel, (i / MapSide + 0.5f) * Texel);
                float height = relief.Height(x, z) - Relief.WaterLevel;
                colors[i] = Paint(x, z, relief.Normal(x, z)).color with { a = Places.LandMap.AsAlpha(height) };
            }
        );
        return Picture("Map", GraphicsFormat.R8G8B8A8_SRGB, colors);
    }

    /// <summary>Creates the material of a chunk, and the textures that only this chunk uses.</summary>
    public (Material material, Texture2D[] textures) Chunk(int x, int z)
    {
        var colors = new Color[side * side];
        var covers = new Color[side * side];
        var normals = new Color[side * side];
        float left = x * Relief.Cut.ChunkSize - LandCut.Border + 0.5f;
        float near = z * Relief.Cut.ChunkSize - LandCut.Border + 0.5f;
        Parallel.For(
            0,
            side,
            row =>
            {
                for (int column = 0; column < side; column++)
                {
                    var (placeX, placeZ) = (left + column, near + row);
                    Vector3 normal = relief.Normal(placeX, placeZ);
                    int texel = row * side + column;
                    normals[texel] = new(normal.x * 0.5f + 0.5f, normal.z * 0.5f + 0.5f, normal.y * 0.5f + 0.5f);
                    (colors[texel], covers[texel]) = Paint(placeX, placeZ, normal);
                }
            }
        );
        Texture2D[] textures =
        [
            Picture("Land", GraphicsFormat.R8G8B8A8_SRGB, colors),
            Picture("Cover", GraphicsFormat.R8G8B8A8_UNorm, covers),
            Picture("Normal", GraphicsFormat.R8G8B8A8_UNorm, normals),
        ];
        // Uses the texture layers of the village.
        var material = new Material(village) { name = $"WideLand{x}_{z}" };
        material.SetTexture("_LandMap", textures[0]);
        material.SetTexture("_CoverMap", textures[1]);
        material.SetTexture("_NormalMap", textures[2]);
        material.SetFloat("_BroadDetail", 0.6f);
        material.SetVector("_LandArea", new(1f / side, (0.5f - left) / side, (0.5f - near) / side, 0f));
        return (material, textures);
    }

    /// <summary>
    /// Returns the color as seen from a distance, and the fractions of earth (red), rock (green) and sand (blue).
    /// </summary>
    internal (Color color, Color cover) Paint(float x, float z, Vector3 normal)
    {
        float fine = Noise.Layers(x / Relief.Size, z / Relief.Size, 300, 4, 521);
        float wide = Noise.Layers(x / Relief.Size, z / Relief.Size, 17, 4, 523);
        float height = relief.Height(x, z) - Relief.WaterLevel;
        float shore = Surfaces.Ramp(1.4f, 0.7f, height + (fine - 0.5f) * 1.6f);
        float rock = Surfaces.Ramp(0.83f, 0.7f, normal.y + (fine - 0.5f) * 0.2f) * (1f - shore);
        float earth = Surfaces.Ramp(0.92f, 0.82f, normal.y + (fine - 0.5f) * 0.2f) * (1f - shore) * (1f - rock);

        Color color = Surfaces.Mix(meadow, pasture, Surfaces.Ramp(0.35f, 0.7f, wide * 0.7f + fine * 0.3f));
        color = Surfaces.Mix(color, heath, Surfaces.Ramp(45f, 110f, height + (wide - 0.5f) * 60f));
        color = Surfaces.Mix(color, scree, earth * 0.6f);
        color = Surfaces.Mix(color, stone * (0.75f + fine * 0.5f), rock);
        color = Surfaces.Mix(color, Surfaces.Mix(sand, silt, Surfaces.Ramp(0f, -2.5f, height)), shore);
        // The strong variation hides the repetition of the texture layers.
        return ((color * (0.7f + fine * 0.6f)) with { a = 1f }, new(earth, rock, shore));
    }

    static Texture2D Picture(string name, GraphicsFormat format, Color[] colors)
    {
        var side = (int)MathF.Sqrt(colors.Length);
        Texture2D picture = new(side, side, format) { name = name, wrapMode = TextureWrapMode.Clamp };
        picture.SetPixels(colors);
        return picture;
    }
}
