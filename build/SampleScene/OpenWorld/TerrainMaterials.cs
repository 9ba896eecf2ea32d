/*
 * Turns the heights of the terrain and noise into textures and materials. CreateMap covers the
 * whole terrain with 2 m texels and CreateChunk one chunk with 1 m texels; both take their colors
 * from GetColors, so the distant and the near view agree. Their parallel loops write separate
 * array elements and read the shared Relief without a lock, so leveling must be finished before
 * either is called. The textures are created after the loops, from the filled arrays.
 */
using Engine;
using SampleScene.Textures;
using TerrainTiles;

namespace SampleScene.OpenWorld;

/// <summary>Creates the terrain materials of the open world: the color map of each chunk and its ground types.</summary>
sealed class TerrainMaterials(Relief relief, Material villageMaterial)
{
    /// <summary>The side length in texels of the map of the entire terrain.</summary>
    const int MapSize = 1024;

    /// <summary>
    /// One texel per meter, plus a border on both sides that overlaps the neighboring chunks, so
    /// that filtering at a chunk's edge finds matching texels.
    /// </summary>
    static readonly int chunkTextureSize = Relief.ChunkLayout.ChunkSize + 2 * TerrainLayout.Border;

    static readonly Color meadow = new(0.27f, 0.33f, 0.14f);
    static readonly Color pasture = new(0.4f, 0.4f, 0.21f);
    static readonly Color heath = new(0.36f, 0.33f, 0.2f);
    static readonly Color stone = new(0.45f, 0.42f, 0.38f);
    static readonly Color scree = new(0.55f, 0.51f, 0.45f);
    static readonly Color sand = new(0.72f, 0.64f, 0.49f);
    static readonly Color silt = new(0.3f, 0.29f, 0.2f);

    /// <summary>Creates the color map of the entire terrain. The alpha channel contains the height above the water.</summary>
    public Texture2D CreateMap()
    {
        const float TexelSize = (float)Relief.Size / MapSize;
        var colors = new Color[MapSize * MapSize];
        Parallel.For(
            0,
            colors.Length,
            i =>
            {
                // Adding 0.5 samples the center of a texel: index 1025 is column 1, row 1, and
                // thus position (3, 3).
                var (x, z) = ((i % MapSize + 0.5f) * TexelSize, (i / MapSize + 0.5f) * TexelSize);
                float height = relief.GetHeight(x, z) - Relief.WaterLevel;
                // Replaces the opaque alpha from GetColors. The sRGB conversion of the format does
                // not apply to alpha, so the encoded height is stored unchanged.
                colors[i] = GetColors(x, z, relief.GetNormal(x, z)).color with
                {
                    a = Scenery.TerrainColorMap.EncodeHeight(height),
                };
            }
        );
        return CreateTexture("Map", GraphicsFormat.R8G8B8A8_SRGB, colors);
    }

    /// <summary>Creates the material of a chunk, and the textures that only this chunk uses.</summary>
    public (Material material, Texture2D[] textures) CreateChunk(int x, int z)
    {
        var colors = new Color[chunkTextureSize * chunkTextureSize];
        var groundTypes = new Color[chunkTextureSize * chunkTextureSize];
        var normals = new Color[chunkTextureSize * chunkTextureSize];
        // The center of the first texel, which lies in the border. In chunk 0 this is a negative
        // position, for which Relief has samples beyond its edge and clamps further ones.
        float left = x * Relief.ChunkLayout.ChunkSize - TerrainLayout.Border + 0.5f;
        float front = z * Relief.ChunkLayout.ChunkSize - TerrainLayout.Border + 0.5f;
        Parallel.For(
            0,
            chunkTextureSize,
            row =>
            {
                for (int column = 0; column < chunkTextureSize; column++)
                {
                    var (positionX, positionZ) = (left + column, front + row);
                    Vector3 normal = relief.GetNormal(positionX, positionZ);
                    int texel = row * chunkTextureSize + column;
                    // Moves the components from -1..1 to 0..1 and puts the upward one in blue, so
                    // flat ground becomes (0.5, 0.5, 1).
                    normals[texel] = new(normal.x * 0.5f + 0.5f, normal.z * 0.5f + 0.5f, normal.y * 0.5f + 0.5f);
                    (colors[texel], groundTypes[texel]) = GetColors(positionX, positionZ, normal);
                }
            }
        );
        // The order matters, because the material below picks the textures by index. Cover and
        // normals are data rather than colors, so their format has no sRGB conversion.
        Texture2D[] textures =
        [
            CreateTexture("Land", GraphicsFormat.R8G8B8A8_SRGB, colors),
            CreateTexture("Cover", GraphicsFormat.R8G8B8A8_UNorm, groundTypes),
            CreateTexture("Normal", GraphicsFormat.R8G8B8A8_UNorm, normals),
        ];
        // Uses the texture layers of the village.
        var material = new Material(villageMaterial) { name = $"WideLand{x}_{z}" };
        material.SetTexture("_LandMap", textures[0]);
        material.SetTexture("_CoverMap", textures[1]);
        material.SetTexture("_NormalMap", textures[2]);
        material.SetFloat("_BroadDetail", 0.6f);
        // Scale and offset from world position to texture coordinate. The outer edge of the first
        // texel, left - 0.5, becomes 0, and the inner area starts at Border / chunkTextureSize.
        material.SetVector(
            "_LandArea",
            new(1f / chunkTextureSize, (0.5f - left) / chunkTextureSize, (0.5f - front) / chunkTextureSize, 0f)
        );
        return (material, textures);
    }

    /// <summary>
    /// Returns the color as seen from a distance, and the fractions of earth (red), rock (green) and sand (blue).
    /// </summary>
    internal (Color color, Color cover) GetColors(float x, float z, Vector3 normal)
    {
        // Noise is sampled at world positions, not chunk positions, so patterns continue across
        // chunk edges and match the overall map.
        float fine = Noise.GetFractal(x / Relief.Size, z / Relief.Size, 300, 4, 521);
        float coarse = Noise.GetFractal(x / Relief.Size, z / Relief.Size, 17, 4, 523);
        float height = relief.GetHeight(x, z) - Relief.WaterLevel;
        // The edges are in descending order, so the result falls with height: at medium noise it
        // is 1 up to 0.7 m above the water and 0 from 1.4 m. The noise makes the shoreline
        // irregular.
        float shore = SurfaceTextures.SmoothStep(1.4f, 0.7f, height + (fine - 0.5f) * 1.6f);
        float rock = SurfaceTextures.SmoothStep(0.83f, 0.7f, normal.y + (fine - 0.5f) * 0.2f) * (1f - shore);
        // Earth appears at slopes of about 23 degrees and gives way to rock between about 34 and
        // 46 degrees, since the rock fraction is subtracted here.
        float earth = SurfaceTextures.SmoothStep(0.92f, 0.82f, normal.y + (fine - 0.5f) * 0.2f) * (1f - shore) * (1f - rock);

        Color color = SurfaceTextures.Mix(meadow, pasture, SurfaceTextures.SmoothStep(0.35f, 0.7f, coarse * 0.7f + fine * 0.3f));
        color = SurfaceTextures.Mix(color, heath, SurfaceTextures.SmoothStep(45f, 110f, height + (coarse - 0.5f) * 60f));
        // Later layers cover earlier ones, so rock and then shore must follow. The factor 0.6 lets
        // some vegetation show through.
        color = SurfaceTextures.Mix(color, scree, earth * 0.6f);
        color = SurfaceTextures.Mix(color, stone * (0.75f + fine * 0.5f), rock);
        color = SurfaceTextures.Mix(color, SurfaceTextures.Mix(sand, silt, SurfaceTextures.SmoothStep(0f, -2.5f, height)), shore);
        // The strong variation hides the repetition of the texture layers.
        return ((color * (0.7f + fine * 0.6f)) with { a = 1f }, new(earth, rock, shore));
    }

    static Texture2D CreateTexture(string name, GraphicsFormat format, Color[] colors)
    {
        // Expects a square array; 1048576 colors give a side of 1024.
        var size = (int)MathF.Sqrt(colors.Length);
        Texture2D texture = new(size, size, format) { name = name, wrapMode = TextureWrapMode.Clamp };
        texture.SetPixels(colors);
        return texture;
    }
}
