/*
 * Checks for which map chunks a SandboxRVTVolume requests pages while terrain is loaded, replaced,
 * destroyed and unloaded. The constructor sets up a map of 8 by 8 chunks, and xUnit creates a new
 * instance per test, so tests do not see each other's chunks. The tests report chunks with
 * OnTerrainChunkLoaded and OnTerrainChunkUnLoaded, then mostly call RequestedChunks, which runs
 * ApplyChanges and Update with a camera above the whole map and turns the page addresses back into
 * chunk coordinates. Messages that the volume logs are fetched with TakeProblem.
 */
using Engine;
using EngineTests;
using EngineTests.Rendering;
using NimbraRenderer.RVT;

namespace GroundTests;

public sealed class SandboxVolumeTests : EngineTest
{
    const float ChunkSize = 32f;

    // A camera looks along its -z axis.
    static readonly Matrix4x4 topView = Matrix4x4.TRS(new(0f, 900f, 0f), Quaternion.Euler(-90f, 0f, 0f), Vector3.one);
    /// <summary>
    /// Spans 900 units to each side, while the map reaches only from -128 to 128, so no chunk is
    /// missing from the requests because of the view. The ground is 900 below the camera, within
    /// the depth range of 1 to 2000.
    /// </summary>
    static readonly Matrix4x4 wideProjection = Matrix4x4.Ortho(-900f, 900f, -900f, 900f, 1f, 2000f);

    readonly Material material;
    /// <summary>
    /// The scene name must match the prefix of the names in CreateTerrain, as chunks that are
    /// loaded without an object find their terrain by a name such as "Map_3_1".
    /// </summary>
    readonly SandboxRVTVolume volume = new() { m_SceneName = "Map", LODSettings = [0, 0, 0, 0] };

    public SandboxVolumeTests()
    {
        material = new(Shader.Find("Copy")!);
        // The origin of -128 is -4 chunks of 32, so 8 chunks per axis have the coordinates -4 to
        // 3. With a tile size of 2, a chunk has 32 / 2 = 16 tiles per side.
        volume.InitVolume(new(-128f, 0f, -128f), ChunkSize, 50f, new(8, 8), 2, 128, null, null);
    }

    [Fact]
    public void ChunkIsRequestedAfterTerrainAppears()
    {
        // No terrain object exists for this chunk yet. It is still remembered as loaded, which is
        // why the same call below counts as a duplicate.
        volume.OnTerrainChunkLoaded(3, 1);
        SceneObject firstTerrain = CreateTerrain(-1, -3);
        volume.OnTerrainChunkLoaded(-1, -3, firstTerrain);
        Assert.Equal([(-1, -3)], RequestedChunks());
        volume.OnTerrainChunkLoaded(3, 1);
        Assert.Equal("Sandbox terrain chunk loaded duplicate: 3-1 ???", TakeProblem());

        SceneObject secondTerrain = CreateTerrain(3, 1);
        // Looks again for the terrain of chunks that had none. CreateTerrain sets no layer, so the
        // layer checked below comes from the volume.
        volume.UpdateTerrainChunkMats();
        Assert.Equal([(-1, -3), (3, 1)], RequestedChunks());
        Assert.Equal("Terrain", LayerMask.LayerToName(secondTerrain.layer));

        volume.OnTerrainChunkUnLoaded(-1, -3);
        volume.OnTerrainChunkUnLoaded(0, 0); // this chunk was never loaded
        Assert.Equal([(-1, -3), (3, 1)], RequestedChunks()); // the terrain object still exists and is visible
        Engine.Object.Destroy(firstTerrain);
        Assert.Equal([(3, 1)], RequestedChunks());
        volume.OnTerrainChunkLoaded(-1, -3, CreateTerrain(-1, -3));
        Assert.Equal([(-1, -3), (3, 1)], RequestedChunks());
    }

    /// <summary>Some maps reuse a few terrain objects for all chunks.</summary>
    [Fact]
    public void TerrainObjectCanMoveToAnotherChunk()
    {
        SceneObject terrain = CreateTerrain(0, 0);
        volume.OnTerrainChunkLoaded(0, 0, terrain);
        Assert.Equal([(0, 0)], RequestedChunks());
        volume.OnTerrainChunkUnLoaded(0, 0);
        volume.OnTerrainChunkLoaded(1, 0, terrain);
        // The object is still named Map_0_0, so the object passed in decides over the name. The
        // old chunk loses it although the object still exists.
        Assert.Equal([(1, 0)], RequestedChunks());
    }

    /// <summary>A new terrain object is loaded before the previous one is removed.</summary>
    [Fact]
    public void ReplacedTerrainIsRequested()
    {
        SceneObject firstTerrain = CreateTerrain(0, 0),
            secondTerrain = CreateTerrain(0, 0);
        volume.OnTerrainChunkLoaded(0, 0, firstTerrain);
        // The duplicate is logged, but the second object still takes over: the chunk stays
        // requested after the first one is destroyed and unloaded.
        volume.OnTerrainChunkLoaded(0, 0, secondTerrain);
        Assert.Equal("Sandbox terrain chunk loaded duplicate: 0-0 ???", TakeProblem());
        Engine.Object.Destroy(firstTerrain);
        volume.OnTerrainChunkUnLoaded(0, 0, firstTerrain);
        Assert.Equal([(0, 0)], RequestedChunks());
        // Unloading with an object that no longer belongs to the chunk has no effect.
        volume.OnTerrainChunkUnLoaded(0, 0, firstTerrain);
        Assert.Equal([(0, 0)], RequestedChunks());
        Engine.Object.Destroy(secondTerrain);
        volume.OnTerrainChunkUnLoaded(0, 0, secondTerrain);
        Assert.Empty(RequestedChunks());
    }

    [Fact]
    public void InvalidChunksAreLoggedOnceAndNotRequested()
    {
        SceneObject incompleteTerrain = new("Map_0_0");
        volume.OnTerrainChunkLoaded(0, 0);
        Assert.Equal("Chunk0-0 have no Terrain Material????", TakeProblem());
        volume.UpdateTerrainChunkMats();
        volume.OnTerrainChunkLoaded(1, 1, new SceneObject("bare too"));
        Assert.Equal("Chunk1-1 have no Terrain Material????", TakeProblem());
        // The last chunk of the map has the coordinate 3. Chunk 4 would start at 4 * 32 = 128,
        // which is where the map ends.
        volume.OnTerrainChunkLoaded(4, 0, CreateTerrain(4, 0));
        Assert.Equal("Sandbox terrain chunk 4-0 is not on the map", TakeProblem());
        Assert.Empty(RequestedChunks());
        // The terrain of one of the chunks becomes complete later.
        incompleteTerrain.AddComponent<MeshFilter>().sharedMesh = Shapes.Box;
        incompleteTerrain.AddComponent<MeshRenderer>().sharedMaterial = material;
        volume.UpdateTerrainChunkMats();
        Assert.Equal([(0, 0)], RequestedChunks());
    }

    [Fact]
    public void DebugBoxesShowVisibleTiles()
    {
        volume.ShowLODInfo("Map", true); // there is no template for the boxes yet
        SceneObject boxes = new("RVTLODInfo-Map");
        SceneObject template = new("RVTDebugTile");
        template.AddComponent<MeshRenderer>().sharedMaterial = material;
        template.transform.SetParent(boxes.transform);
        volume.OnTerrainChunkLoaded(1, 1, CreateTerrain(1, 1));
        // Called for its effect, not its result: the boxes show the tiles of the last update, so
        // the chunk must have been seen once.
        RequestedChunks();
        for (int iteration = 0; iteration < 2; iteration++)
        {
            volume.ShowLODInfo("Map", true);
            // The template itself is active and counts as 1, next to one box for each of the 256
            // tiles of the chunk.
            Assert.Equal(1 + 16 * 16, CountActive());
            // This camera sees only one unit around the origin, while chunk (1, 1) starts at 32,
            // so no tile remains visible.
            volume.Update(default, Matrix4x4.identity, Matrix4x4.Ortho(-1f, 1f, -1f, 1f, 1f, 2f));
            volume.UpdateLODInfo();
            Assert.Equal(1, CountActive());
            volume.ShowLODInfo("Map", false);
            Frame.Run(0.0);
            Assert.Equal(1, boxes.transform.childCount);
            // Makes the chunk visible again, as the second iteration starts by expecting all
            // boxes.
            RequestedChunks();
        }

        int CountActive() =>
            Enumerable.Range(0, boxes.transform.childCount).Count(i => boxes.transform.GetChild(i).sceneObject.activeSelf);
    }

    /// <summary>Chunks must consist of complete pages.</summary>
    [Theory]
    [InlineData(40f, 2, -80f)] // 20 tiles
    [InlineData(33f, 2, 0f)]
    [InlineData(32f, 0, 0f)]
    [InlineData(32f, 2, -40f)]
    public void MapsWithIncompletePagesAreRejected(float chunkSize, int tileSize, float origin)
    {
        // Apart from the tile size of 0, the cases fail by division: 40 / 2 gives 20 tiles, 33 / 2
        // is no whole number, and -40 / 32 places the origin inside a chunk.
        SandboxRVTVolume invalidVolume = new();
        invalidVolume.InitVolume(new(origin, 0f, 0f), chunkSize, 50f, new(4, 4), tileSize, 128, null, null);
        Assert.False(invalidVolume.m_Valid);
        TakeProblem();
    }

    /// <summary>The main thread continues to load and unload chunks while the worker iterates over them.</summary>
    [Fact]
    public void ChunksCanUnloadDuringUpdate()
    {
        SceneObject[] terrains = [.. Enumerable.Range(0, 64).Select(i => CreateTerrain(i % 8 - 4, i / 8 - 4))];
        for (int iteration = 0; iteration < 50; iteration++)
        {
            volume.ApplyChanges();
            Exception? exception = null;
            // An exception that leaves a thread would end the test process, so it is recorded and
            // checked after Join.
            Thread worker = new(() => exception = Record.Exception(() => volume.Update(default, topView, wideProjection)));
            worker.Start();
            // Reloads every third chunk with a shifting start (0, 3, 6, then 1, 4, 7, then 2, 5,
            // 8), so three iterations touch all 64.
            for (int i = iteration % 3; i < 64; i += 3)
            {
                volume.OnTerrainChunkUnLoaded(i % 8 - 4, i / 8 - 4);
                volume.OnTerrainChunkLoaded(i % 8 - 4, i / 8 - 4, terrains[i]);
            }
            worker.Join();
            Assert.Null(exception);
        }
        Assert.Equal(64, RequestedChunks().Count);
    }

    SceneObject CreateTerrain(int x, int z)
    {
        SceneObject o = new($"Map_{x}_{z}");
        o.AddComponent<MeshFilter>().sharedMesh = Shapes.Box;
        o.AddComponent<MeshRenderer>().sharedMaterial = material;
        return o;
    }

    /// <summary>
    /// Returns the chunks for which the next update requests pages, and checks that the pages cover each chunk completely.
    /// </summary>
    List<(int X, int Z)> RequestedChunks()
    {
        const int Tiles = 16;
        volume.ApplyChanges();
        volume.Update(default, topView, wideProjection);
        // Requests fill the array from the start and end at the first null. The low 12 bits of an
        // address are the x tile, the rest the z tile. Chunk (3, 1) starts at tile (112, 80): 112
        // / 16 - 4 = 3 and 80 / 16 - 4 = 1.
        var chunks = volume
            .m_ColorRequests.TakeWhile(r => r is not null)
            .GroupBy(r => ((int)(r!.vAddress & 0xFFF) / Tiles - 4, (int)(r.vAddress >> 12) / Tiles - 4))
            .OrderBy(chunk => chunk.Key);
        // A page of mip level m covers 2^m by 2^m tiles, so one page of level 4 counts as much as
        // 256 pages of level 0.
        Assert.All(chunks, chunk => Assert.Equal(Tiles * Tiles, chunk.Sum(r => 1 << 2 * r!.mipLevel)));
        return [.. chunks.Select(chunk => chunk.Key)];
    }
}
