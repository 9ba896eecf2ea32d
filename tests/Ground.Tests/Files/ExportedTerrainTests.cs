/*
 * Writes height and material files with the exporters into a temporary directory, then reads them
 * back through HeightmapMgr and TerrainMatMgr. Both managers load in the background, so a test
 * repeats its request while frames run until the result is no longer null. The last test builds a
 * damaged bundle in memory instead and replaces ReadFile, so it needs no exported file.
 */
using Engine;
using EngineTests.Rendering;
using NimbraRenderer.RVT;
using TerrainTiles;
using Tests;

namespace GroundTests.Files;

/// <summary>Tests that the client can read the files that the exporters of build/TerrainTiles write.</summary>
public sealed class ExportedTerrainTests : DrawingTest
{
    /// <summary>
    /// The tests compare stored values with HeightAt directly, which works because a height scale
    /// of 65535 maps a height to the same 16-bit number.
    /// </summary>
    static readonly TerrainLayout cut = new(ChunksPerSide: 4, ChunkSize: 32, HeightMapSize: 17, HeightScale: 65535f);

    readonly TempDirectory content = new();
    readonly TileDirectory tileDirectory;

    public ExportedTerrainTests() => tileDirectory = new(content.Path, "scenes/Land.json");

    /// <summary>
    /// The managers are locals with using declarations, so they are already disposed when the
    /// directory is removed here.
    /// </summary>
    public override void Dispose()
    {
        content.Dispose();
        base.Dispose();
    }

    /// <summary>Each height tile starts with a border, and matches the coarser tiles at the samples that they share.</summary>
    [Fact]
    public void HeightTilesOfAllLevelsMatch()
    {
        static float HeightAt(int x, int z) => 10000f + x + 200f * z;
        Vector2[] ranges = HeightExporter.Write(tileDirectory, cut, HeightAt);
        // Chunk (1, 2) has index 1 + 2 * 4 = 9 and covers columns 16 to 32 and rows 32 to 48.
        // Heights grow in both directions, so the range runs from one corner, 16416, to the
        // opposite one, 19632.
        Assert.Equal(new Vector2(HeightAt(16, 32), HeightAt(32, 48)), ranges[1 + 2 * 4]);

        using HeightmapMgr heights = new($"{content.Path}/scenes/RVTRelease/Heightmap/", "Land", cut.SamplesPerRow);
        foreach (var (x, z, level) in new[] { (1, 2, 0), (3, 3, 0), (1, 1, 1), (0, 0, 2), (0, 0, 3) })
        {
            HeightData? tile = null;
            // GetHeightmap expects chunk coordinates of the finest level, so tile (1, 1) of level
            // 1 is requested as chunk (2, 2).
            RunFramesUntil(() => (tile = heights.GetHeightmap(x << level, z << level, Time.frameCount, level)) is not null);
            ushort[] values = tile!.GetHeightData();
            for (int i = 0; i < values.Length; i++)
            {
                // Converts a sample index to a column of the finest level. In tile (1, 1, 1), the
                // first sample after the border is at (1 * 16) << 1 = 32.
                int column = (x * 16 + i % cut.SamplesPerRow - TerrainLayout.Border) << level;
                int row = (z * 16 + i / cut.SamplesPerRow - TerrainLayout.Border) << level;
                Assert.Equal(HeightAt(column, row), values[i]);
            }
        }
    }

    [Fact]
    public void MaterialLoadsItsOwnTextures()
    {
        Texture2D normals = new(2, 2) { name = "Normal" };
        normals.SetPixels([.. Enumerable.Repeat(Color.red, 4)]);
        Material material = new(Shader.Find("Copy")!);
        material.SetTexture("_NormalMap", normals);
        MaterialExporter.Write(tileDirectory, 2, 1, material, normals);

        using TerrainMatMgr materials = new($"{content.Path}/scenes/RVTRelease/Material/", "Land", 16);
        MatFileData? loadedMaterial = null;
        // With 16 tiles per chunk, position (37, 20) lies in chunk (2, 1), for which the material
        // was written.
        RunFramesUntil(() => (loadedMaterial = materials.GetTerrainMat(37, 20, Time.frameCount)) is not null);
        Assert.NotSame(normals, loadedMaterial!.normalMap);
        Assert.Equal(Color.red, ((Texture2D)loadedMaterial.normalMap!).GetPixel(1, 1));
    }

    /// <summary>If the material cannot be loaded, the terrain keeps its default color.</summary>
    [Theory]
    [InlineData(0)]
    [InlineData(0.9)]
    public void MaterialWithDamagedTextureIsRejected(double keptFraction)
    {
        Texture2D texture = new(64, 64) { name = "Land" };
        System.Random random = new(1);
        texture.SetPixels([.. Enumerable.Range(0, 64 * 64).Select(_ => new Color(random.NextSingle(), 0f, 0f))]);
        byte[] textureFile = StoredFile.Write(texture);
        byte[] materialFile = StoredFile.Write(new Material(Shader.Find("Copy")!));
        // Only the texture entry is cut: 0 leaves it empty and 0.9 drops its last tenth, while the
        // material entry stays whole.
        byte[] bundle = BundleFile.Write([
            ("Land_mip0_0_0.mat", materialFile),
            ("Land.texture", textureFile[..(int)(textureFile.Length * keptFraction)]),
        ]);

        using TerrainMatMgr materials = new("", "Land", 16) { ReadFile = _ => bundle };
        using var log = new LogCapture();
        materials.GetTerrainMat(0, 0, 1);
        // One failure gives two messages, the first about the texture and the second about the
        // bundle.
        RunFramesUntil(() => log.All.Count() == 2);
        Assert.Contains("Land.texture", TakeProblem());
        Assert.StartsWith("Cannot load the terrain file Land_mip0_0_0.ab: ", TakeProblem());
        Assert.Null(materials.GetTerrainMat(0, 0, 2));
    }
}
