using Engine;
using EngineTests;
using EngineTests.Rendering;
using NimbraRenderer.RVT;

namespace GroundTests;

public sealed class SandboxVolumeTests : EngineTest
{
    const float ChunkSize = 32f;

    // A camera looks along its -z axis.
    static readonly Matrix4x4 above = Matrix4x4.TRS(new(0f, 900f, 0f), Quaternion.Euler(-90f, 0f, 0f), Vector3.one);
    static readonly Matrix4x4 wide = Matrix4x4.Ortho(-900f, 900f, -900f, 900f, 1f, 2000f);

    readonly Material ground;
    readonly SandboxRVTVolume volume = new() { m_SceneName = "Map", LODSettings = [0, 0, 0, 0] };

    public SandboxVolumeTests()
    {
        ground = new(Shader.Find("Copy")!);
        volume.InitVolume(new(-128f, 0f, -128f), ChunkSize, 50f, new(8, 8), 2, 128, null, null);
    }

    [Fact]
    public void AChunkIsPaintedOnceItsGroundIsThere()
    {
        volume.OnTerrainChunkLoaded(3, 1);
        SceneObject first = MakeGround(-1, -3);
        volume.OnTerrainChunkLoaded(-1, -3, first);
        Assert.Equal([(-1, -3)], ChunksAskedFor());
        volume.OnTerrainChunkLoaded(3, 1);
        Assert.Equal("Sandbox terrain chunk loaded duplicate: 3-1 ???", TakeProblem());

        SceneObject late = MakeGround(3, 1);
        volume.UpdateTerrainChunkMats();
        Assert.Equal([(-1, -3), (3, 1)], ChunksAskedFor());
        Assert.Equal("Terrain", LayerMask.LayerToName(late.layer));

        volume.OnTerrainChunkUnLoaded(-1, -3);
        volume.OnTerrainChunkUnLoaded(0, 0); // this chunk was never loaded
        Assert.Equal([(-1, -3), (3, 1)], ChunksAskedFor()); // the terrain object still exists and is visible
        Engine.Object.Destroy(first);
        Assert.Equal([(3, 1)], ChunksAskedFor());
        volume.OnTerrainChunkLoaded(-1, -3, MakeGround(-1, -3));
        Assert.Equal([(-1, -3), (3, 1)], ChunksAskedFor());
    }

    /// <summary>Some maps reuse a few terrain objects for all chunks.</summary>
    [Fact]
    public void GroundCanBecomeThatOfAnotherChunk()
    {
        SceneObject piece = MakeGround(0, 0);
        volume.OnTerrainChunkLoaded(0, 0, piece);
        Assert.Equal([(0, 0)], ChunksAskedFor());
        volume.OnTerrainChunkUnLoaded(0, 0);
        volume.OnTerrainChunkLoaded(1, 0, piece);
        Assert.Equal([(1, 0)], ChunksAskedFor());
    }

    /// <summary>A new terrain object is loaded before the previous one is removed.</summary>
    [Fact]
    public void ReplacedGroundIsPainted()
    {
        SceneObject former = MakeGround(0, 0),
            other = MakeGround(0, 0);
        volume.OnTerrainChunkLoaded(0, 0, former);
        volume.OnTerrainChunkLoaded(0, 0, other);
        Assert.Equal("Sandbox terrain chunk loaded duplicate: 0-0 ???", TakeProblem());
        Engine.Object.Destroy(former);
        volume.OnTerrainChunkUnLoaded(0, 0, former);
        Assert.Equal([(0, 0)], ChunksAskedFor());
        // Unloading with an object that no longer belongs to the chunk has no effect.
        volume.OnTerrainChunkUnLoaded(0, 0, former);
        Assert.Equal([(0, 0)], ChunksAskedFor());
        Engine.Object.Destroy(other);
        volume.OnTerrainChunkUnLoaded(0, 0, other);
        Assert.Empty(ChunksAskedFor());
    }

    [Fact]
    public void BadChunksAreToldOfOnceAndAskForNothing()
    {
        SceneObject bare = new("Map_0_0");
        volume.OnTerrainChunkLoaded(0, 0);
        Assert.Equal("Chunk0-0 have no Terrain Material????", TakeProblem());
        volume.UpdateTerrainChunkMats();
        volume.OnTerrainChunkLoaded(1, 1, new SceneObject("bare too"));
        Assert.Equal("Chunk1-1 have no Terrain Material????", TakeProblem());
        volume.OnTerrainChunkLoaded(4, 0, MakeGround(4, 0));
        Assert.Equal("Sandbox terrain chunk 4-0 is not on the map", TakeProblem());
        Assert.Empty(ChunksAskedFor());
        // The terrain of one of the chunks becomes complete later.
        bare.AddComponent<MeshFilter>().sharedMesh = Shapes.Box;
        bare.AddComponent<MeshRenderer>().sharedMaterial = ground;
        volume.UpdateTerrainChunkMats();
        Assert.Equal([(0, 0)], ChunksAskedFor());
    }

    [Fact]
    public void BoxesShowTheTilesInView()
    {
        volume.ShowLODInfo("Map", true); // there is no template for the boxes yet
        SceneObject boxes = new("RVTLODInfo-Map");
        SceneObject template = new("RVTDebugTile");
        template.AddComponent<MeshRenderer>().sharedMaterial = ground;
        template.transform.SetParent(boxes.transform);
        volume.OnTerrainChunkLoaded(1, 1, MakeGround(1, 1));
        ChunksAskedFor();
        for (int round = 0; round < 2; round++)
        {
            volume.ShowLODInfo("Map", true);
            Assert.Equal(1 + 16 * 16, CountActive());
            volume.Update(default, Matrix4x4.identity, Matrix4x4.Ortho(-1f, 1f, -1f, 1f, 1f, 2f));
            volume.UpdateLODInfo();
            Assert.Equal(1, CountActive());
            volume.ShowLODInfo("Map", false);
            Frame.Run(0.0);
            Assert.Equal(1, boxes.transform.childCount);
            ChunksAskedFor();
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
    public void MapsThatDoNotFitTheirTilesAreRefused(float chunkSize, int tileSize, float origin)
    {
        SandboxRVTVolume odd = new();
        odd.InitVolume(new(origin, 0f, 0f), chunkSize, 50f, new(4, 4), tileSize, 128, null, null);
        Assert.False(odd.m_Valid);
        TakeProblem();
    }

    /// <summary>The main thread continues to load and unload chunks while the worker iterates over them.</summary>
    [Fact]
    public void ChunksMayLeaveDuringAnUpdate()
    {
        SceneObject[] pieces = [.. Enumerable.Range(0, 64).Select(i => MakeGround(i % 8 - 4, i / 8 - 4))];
        for (int round = 0; round < 50; round++)
        {
            volume.TakeChanges();
            Exception? fault = null;
            Thread worker = new(() => fault = Record.Exception(() => volume.Update(default, above, wide)));
            worker.Start();
            for (int i = round % 3; i < 64; i += 3)
            {
                volume.OnTerrainChunkUnLoaded(i % 8 - 4, i / 8 - 4);
                volume.OnTerrainChunkLoaded(i % 8 - 4, i / 8 - 4, pieces[i]);
            }
            worker.Join();
            Assert.Null(fault);
        }
        Assert.Equal(64, ChunksAskedFor().Count);
    }

    SceneObject MakeGround(int x, int z)
    {
        SceneObject o = new($"Map_{x}_{z}");
        o.AddComponent<MeshFilter>().sharedMesh = Shapes.Box;
        o.AddComponent<MeshRenderer>().sharedMaterial = ground;
        return o;
    }

    /// <summary>
    /// Returns the chunks for which the next update requests pages, and checks that the pages cover each chunk completely.
    /// </summary>
    List<(int X, int Z)> ChunksAskedFor()
    {
        const int Tiles = 16;
        volume.TakeChanges();
        volume.Update(default, above, wide);
        var chunks = volume
            .m_ColorRequests.TakeWhile(r => r is not null)
            .GroupBy(r => ((int)(r!.vAddress & 0xFFF) / Tiles - 4, (int)(r.vAddress >> 12) / Tiles - 4))
            .OrderBy(chunk => chunk.Key);
        Assert.All(chunks, chunk => Assert.Equal(Tiles * Tiles, chunk.Sum(r => 1 << 2 * r!.mipLevel)));
        return [.. chunks.Select(chunk => chunk.Key)];
    }
}
