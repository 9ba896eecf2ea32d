using Engine;
using EngineTests;
using GroundTests.Files;
using NimbraRenderer.RVT;

namespace GroundTests;

/// <summary>Tests a map of 16 x 8 chunks, one of which is a hole. Each chunk has 8 x 8 tiles with a size of 2 units.</summary>
public sealed class OpenWorldVolumeTests : EngineTest
{
    const int Levels = 3;
    const float Chunk = 16f;
    static readonly Vector2Int hole = new(3, 2);
    static readonly Vector3 corner = new(-32f, 10f, 16f);

    readonly MadeLand land = new();
    readonly VirtualTextureSystem system = new();
    readonly RVTVolume volume;
    int frame;

    public OpenWorldVolumeTests()
    {
        MadeLand.Prepare();
        volume = new()
        {
            m_SceneName = "Land",
            OpenFile = land.Open,
            // There are fewer distances than levels of detail in a chunk.
            LODSettings = [100, 200],
        };
        volume.InitVolume(corner, Chunk, 9, 256f, new(16, 8), 2, 128, null, [TerrainChunkKey.Encode(hole.x - 2, hole.y + 1)]);
        volume.InitVirtualTextures(system, RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular);
    }

    VirtualTextureSpace Colors => system.GetSpace(volume.m_ColorSpaceID);
    VirtualTextureSpace Heights => system.GetSpace(volume.m_HeightSpaceID);

    public override void Dispose()
    {
        land.LetGo();
        volume.Dispose();
        system.Dispose();
        base.Dispose();
    }

    [Fact]
    public void AsksForFineGroundNearbyAndForAllChunks()
    {
        Vector3 eye = At(7, 4);
        Look(eye);
        TexturePage[] pages = [.. Asked(volume.m_ColorRequests)];
        Assert.Equal(pages.Distinct(), pages);
        Assert.DoesNotContain(pages, page => new Vector2Int(page.X >> Levels, page.Z >> Levels).Equals(hole));
        Assert.Equal(16 * 8 - 1, pages.Count(page => page.Level == Levels));
        for (int level = 0; level < Levels; level++)
            Assert.Equal(64, pages.Count(page => page.Level == level));
        Assert.Contains(new TexturePage(0, 60, 36), pages);
        // Heights are requested for the complete map, with the finest level near the camera.
        TexturePage[] heights = [.. Asked(volume.m_HeightRequests)];
        Assert.Contains(new TexturePage(0, 7, 4), heights);
        for (int x = 0; x < 16; x++)
            Assert.Contains(heights, page => page == new TexturePage(0, x, 7).Within(page.Level));

        Look(corner);
        Assert.All(Asked(volume.m_ColorRequests), page => Assert.True(page is { X: >= 0 and < 128, Z: >= 0 and < 64 }));
        // From a great height, no fine tiles are needed.
        Look(eye + new Vector3(0f, 500f, 0f));
        Assert.All(Asked(volume.m_ColorRequests), page => Assert.Equal(Levels, page.Level));
    }

    [Fact]
    public void KnowsMoreOfTheChunksAroundTheCamera()
    {
        PassUntil(At(7, 4), () => volume.DetailedChunks.Count == 9);
        int[] before = [.. volume.DetailedChunks];
        PassUntil(At(8, 4), () => volume.DetailedChunks.Count == 9);
        Assert.Equal(6, volume.DetailedChunks.Intersect(before).Count());
        PassUntil(At(0, 0), () => volume.DetailedChunks.Count == 4);
        PassUntil(At(hole.x, hole.y), () => volume.DetailedChunks.Count == 8);
    }

    [Fact]
    public void HasTheHeightsAndTheLayersAroundACameraWithoutTiles()
    {
        Camera other = new SceneObject("Other").AddComponent<Camera>();
        other.transform.position = At(12, 5);
        Material mesh = new(Shader.Find("Copy")!);
        PassUntil(
            At(1, 1),
            () =>
            {
                volume.TakeChanges();
                return volume.LayersOf(10, 7, mesh).Exists() && Heights.Shows(new(0, 12, 5));
            }
        );
        Assert.Null(volume.LayersOf(9, 5, mesh));
        Engine.Object.Destroy(other.sceneObject);
        volume.TakeChanges();
        Assert.Null(volume.LayersOf(12, 5, mesh));
    }

    /// <summary>The boxes follow the camera.</summary>
    [Fact]
    public void BoxesShowChunksHeightsAndTheTilesAroundTheCamera()
    {
        SceneObject boxes = new("RVTLODInfo-Land");
        SceneObject template = new("RVTDebugTile");
        template.AddComponent<MeshRenderer>().sharedMaterial = new(Shader.Find("Copy")!);
        template.transform.SetParent(boxes.transform);
        const int Chunks = 16 * 8 - 1;
        PassUntil(At(7, 4), () => volume.DetailedChunks.Count == 9);
        volume.ShowLODInfo("Land", true);
        Assert.Equal(1 + 2 * Chunks + 9 * 64, boxes.transform.childCount);
        PassUntil(At(0, 0), () => volume.DetailedChunks.Count == 4);
        volume.UpdateLODInfo();
        Frame.Run(0.0);
        Assert.Equal(1 + 2 * Chunks + 4 * 64, boxes.transform.childCount);
        volume.ShowLODInfo("Land", false);
        Frame.Run(0.0);
        Assert.Equal(1, boxes.transform.childCount);
    }

    /// <summary>While the disk does not respond, the worker continues to run and the terrain keeps its tiles.</summary>
    [Fact]
    public void WaitsForNoFile()
    {
        Vector3 near = At(2, 2);
        PassUntil(near, () => !Colors.HasGaps && !Heights.HasGaps);
        land.HoldBack();
        PassUntil(At(14, 6), () => land.Waiting == 2);
        for (int i = 0; i < 60; i++)
            Pass(At(14, 6));
        volume.TakeChanges();
        Assert.False(Pass(At(14, 6)));
        Assert.True(Colors.IsComplete);
        // Everything around the camera had been loaded, regardless of the size of the visible terrain.
        system.UnmapPages(volume.m_ColorSpaceID, 2 * 8, 2 * 8, 8, 8);
        Assert.True(Pass(near));
        land.LetGo();
        FramesUntil(volume.TakeChanges);
        PassUntil(At(14, 6), () => Colors.Shows(new(0, 14 * 8 + 4, 6 * 8 + 4)));
    }

    [Fact]
    public void BadFilesLeaveTheirOwnGroundCoarse()
    {
        land.Odd["Land_mip0_7_4"] = null;
        land.Odd["Land_mip0_7_4_H"] = null;
        PassUntil(At(7, 4), () => Colors.Shows(new(1, 8 * 8, 4 * 8)) && Heights.Shows(new(1, 8, 4)));
        Assert.False(Colors.Shows(new(Levels, 7 * 8, 4 * 8)));
        Assert.False(Heights.Shows(new(0, 7, 4)));
        Assert.True(Heights.Shows(new(3, 0, 0)));
        Assert.True(Colors.HasGaps);
        string[] told = [TakeProblem(), TakeProblem()];
        Assert.Contains(told, line => line.Contains("Heightmap/Land_mip0_7_4_H.ab"));
        Assert.Contains(told, line => line.Contains("Material/Land_mip0_7_4.ab"));
    }

    /// <summary>Returns the center of a chunk, slightly above the terrain.</summary>
    static Vector3 At(int x, int z) => corner + new Vector3((x + 0.5f) * Chunk, 5f, (z + 0.5f) * Chunk);

    static IEnumerable<TexturePage> Asked(RVTRequest?[] requests) =>
        requests
            .TakeWhile(r => r is not null)
            .Select(r => new TexturePage(0, (int)r!.vAddress & 0xFFF, (int)r.vAddress >> 12).Within(r.mipLevel));

    /// <summary>Updates the volume with a view of the complete map and fine tiles around a position.</summary>
    void Look(Vector3 eye)
    {
        var above = Matrix4x4.TRS(new(0f, 900f, 0f), Quaternion.Euler(-90f, 0f, 0f), Vector3.one);
        volume.Update(eye, above, Matrix4x4.Ortho(-900f, 900f, -900f, 900f, 1f, 2000f));
    }

    /// <summary>Runs the worker's update and publishes the tiles. Returns whether there were tiles to paint.</summary>
    bool Pass(Vector3 eye)
    {
        Look(eye);
        system.SetRequestData(volume.m_ColorSpaceID, volume.m_ColorRequests);
        system.SetRequestData(volume.m_HeightSpaceID, volume.m_HeightRequests);
        system.Update(++frame);
        bool hasTiles = !Colors.Tiles.UploadTiles.IsEmpty || !Heights.Tiles.UploadTiles.IsEmpty;
        Colors.Publish();
        Heights.Publish();
        return hasTiles;
    }

    void PassUntil(Vector3 eye, Func<bool> happened) =>
        FramesUntil(() =>
        {
            Pass(eye);
            return happened();
        });
}
