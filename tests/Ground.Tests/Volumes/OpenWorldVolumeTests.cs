/*
 * Checks a whole RVTVolume with its color and height textures: what it requests for a camera,
 * which chunks it loads, and what remains when files are slow or invalid. UpdateVolume fills the
 * request arrays; RunUpdate passes them to the texture system, updates it and publishes the page
 * tables. Loading takes several rounds, so tests repeat updates through UpdateUntil until a
 * condition holds. ApplyChanges is a separate step that RunUpdate does not include, and tests that
 * need it call it themselves.
 */
using Engine;
using EngineTests;
using GroundTests.Files;
using NimbraRenderer.RVT;

namespace GroundTests;

/// <summary>Tests a map of 16 x 8 chunks, one of which is a hole. Each chunk has 8 x 8 tiles with a size of 2 units.</summary>
public sealed class OpenWorldVolumeTests : EngineTest
{
    /// <summary>
    /// A page of level 3 covers 2^3 = 8 tiles per side, which is one chunk.
    /// </summary>
    const int Levels = 3;
    const float ChunkSize = 16f;
    static readonly Vector2Int hole = new(3, 2);
    static readonly Vector3 origin = new(-32f, 10f, 16f);

    readonly GeneratedTerrainFiles files = new();
    readonly VirtualTextureSystem system = new();
    readonly RVTVolume volume;
    int updateCount;

    public OpenWorldVolumeTests()
    {
        GeneratedTerrainFiles.Prepare();
        volume = new()
        {
            m_SceneName = "Land",
            ReadFile = files.Open,
            // There are fewer distances than levels of detail in a chunk.
            LODSettings = [100, 200],
        };
        // The key counts chunks from the world origin, and the map starts at chunk (-32 / 16, 16 /
        // 16) = (-2, 1). Hole (3, 2) is therefore encoded as (1, 3).
        volume.InitVolume(origin, ChunkSize, 9, 256f, new(16, 8), 2, 128, null, [TerrainChunkKey.Encode(hole.x - 2, hole.y + 1)]);
        volume.InitVirtualTextures(system, RuntimeVirtualTextureType.AlbedoNormalRoughnessSpecular);
    }

    VirtualTextureSpace Colors => system.GetSpace(volume.m_ColorSpaceID);
    VirtualTextureSpace Heights => system.GetSpace(volume.m_HeightSpaceID);

    public override void Dispose()
    {
        // A test that fails between BlockReads and ResumeReads would leave reads waiting, so they
        // are released before anything is disposed. The volume goes before the system whose spaces
        // it uses.
        files.ResumeReads();
        volume.Dispose();
        system.Dispose();
        base.Dispose();
    }

    [Fact]
    public void FineTilesAreRequestedNearCamera()
    {
        Vector3 cameraPosition = CenterOf(7, 4);
        UpdateVolume(cameraPosition);
        TexturePage[] pages = [.. RequestedPages(volume.m_ColorRequests)];
        Assert.Equal(pages.Distinct(), pages);
        Assert.DoesNotContain(pages, page => new Vector2Int(page.X >> Levels, page.Z >> Levels).Equals(hole));
        Assert.Equal(16 * 8 - 1, pages.Count(page => page.Level == Levels));
        for (int level = 0; level < Levels; level++)
            Assert.Equal(64, pages.Count(page => page.Level == level));
        // The center of chunk (7, 4) lies in tile (7 * 8 + 4, 4 * 8 + 4) = (60, 36).
        Assert.Contains(new TexturePage(0, 60, 36), pages);
        // Heights are requested for the complete map, with the finest level near the camera.
        TexturePage[] heights = [.. RequestedPages(volume.m_HeightRequests)];
        // In the height texture, a page of level 0 is a whole chunk.
        Assert.Contains(new TexturePage(0, 7, 4), heights);
        for (int x = 0; x < 16; x++)
            Assert.Contains(heights, page => page == new TexturePage(0, x, 7).GetContainingPage(page.Level));

        UpdateVolume(origin);
        Assert.All(RequestedPages(volume.m_ColorRequests), page => Assert.True(page is { X: >= 0 and < 128, Z: >= 0 and < 64 }));
        // From a great height, no fine tiles are needed.
        UpdateVolume(cameraPosition + new Vector3(0f, 500f, 0f));
        Assert.All(RequestedPages(volume.m_ColorRequests), page => Assert.Equal(Levels, page.Level));
    }

    [Fact]
    public void DetailedChunksSurroundCamera()
    {
        UpdateUntil(CenterOf(7, 4), () => volume.DetailedChunks.Count == 9);
        int[] before = [.. volume.DetailedChunks];
        UpdateUntil(CenterOf(8, 4), () => volume.DetailedChunks.Count == 9);
        // The detailed chunks are the 3 x 3 around the camera, so two columns of three remain
        // after a move by one chunk. In the corner of the map 2 x 2 are left, and at the hole 9 -
        // 1 = 8.
        Assert.Equal(6, volume.DetailedChunks.Intersect(before).Count());
        UpdateUntil(CenterOf(0, 0), () => volume.DetailedChunks.Count == 4);
        UpdateUntil(CenterOf(hole.x, hole.y), () => volume.DetailedChunks.Count == 8);
    }

    [Fact]
    public void HeightsAndLayersLoadAroundSecondCamera()
    {
        Camera other = new SceneObject("Other").AddComponent<Camera>();
        other.transform.position = CenterOf(12, 5);
        Material meshMaterial = new(Shader.Find("Copy")!);
        UpdateUntil(
            CenterOf(1, 1),
            () =>
            {
                volume.ApplyChanges();
                return volume.GetLayerMaterial(10, 7, meshMaterial).Exists() && Heights.HasTile(new(0, 12, 5));
            }
        );
        // Chunk (10, 7) is 2 chunks away from the second camera at (12, 5) and has its layers,
        // whereas (9, 5) is 3 away.
        Assert.Null(volume.GetLayerMaterial(9, 5, meshMaterial));
        Engine.Object.Destroy(other.sceneObject);
        volume.ApplyChanges();
        Assert.Null(volume.GetLayerMaterial(12, 5, meshMaterial));
    }

    /// <summary>The debug boxes must follow the camera.</summary>
    [Fact]
    public void DebugBoxesShowChunksAndTiles()
    {
        SceneObject boxes = new("RVTLODInfo-Land");
        SceneObject template = new("RVTDebugTile");
        template.AddComponent<MeshRenderer>().sharedMaterial = new(Shader.Find("Copy")!);
        template.transform.SetParent(boxes.transform);
        const int Chunks = 16 * 8 - 1;
        UpdateUntil(CenterOf(7, 4), () => volume.DetailedChunks.Count == 9);
        volume.ShowLODInfo("Land", true);
        // These are the template, two boxes per chunk, and one for each of the 8 x 8 tiles of the
        // nine detailed chunks: 1 + 254 + 576 = 831.
        Assert.Equal(1 + 2 * Chunks + 9 * 64, boxes.transform.childCount);
        UpdateUntil(CenterOf(0, 0), () => volume.DetailedChunks.Count == 4);
        volume.UpdateLODInfo();
        // Running a frame lets the removed boxes leave the parent before they are counted.
        Frame.Run(0.0);
        Assert.Equal(1 + 2 * Chunks + 4 * 64, boxes.transform.childCount);
        volume.ShowLODInfo("Land", false);
        Frame.Run(0.0);
        Assert.Equal(1, boxes.transform.childCount);
    }

    /// <summary>While the disk does not respond, the worker continues to run and the terrain keeps its tiles.</summary>
    [Fact]
    public void WorkerDoesNotWaitForFiles()
    {
        Vector3 loadedPosition = CenterOf(2, 2);
        UpdateUntil(loadedPosition, () => !Colors.HasGaps && !Heights.HasGaps);
        files.BlockReads();
        // Two reads are now blocked, and the 60 updates that follow have to return without them.
        UpdateUntil(CenterOf(14, 6), () => files.WaitingReads == 2);
        for (int i = 0; i < 60; i++)
            RunUpdate(CenterOf(14, 6));
        volume.ApplyChanges();
        Assert.False(RunUpdate(CenterOf(14, 6)));
        // Pages whose files are still being read do not make the space incomplete.
        Assert.True(Colors.IsComplete);
        // Everything around the camera had been loaded, regardless of the size of the visible terrain.
        system.UnmapPages(volume.m_ColorSpaceID, 2 * 8, 2 * 8, 8, 8);
        // Reads are still blocked, so these tiles must be painted from data kept since the first
        // position.
        Assert.True(RunUpdate(loadedPosition));
        files.ResumeReads();
        RunFramesUntil(volume.ApplyChanges);
        UpdateUntil(CenterOf(14, 6), () => Colors.HasTile(new(0, 14 * 8 + 4, 6 * 8 + 4)));
    }

    [Fact]
    public void InvalidFilesAffectOnlyTheirChunk()
    {
        files.Replacements["Land_mip0_7_4"] = null;
        files.Replacements["Land_mip0_7_4_H"] = null;
        UpdateUntil(CenterOf(7, 4), () => Colors.HasTile(new(1, 8 * 8, 4 * 8)) && Heights.HasTile(new(1, 8, 4)));
        // Even the coarsest page of the chunk has no tile, while the adjacent chunk (8, 4) has
        // been painted.
        Assert.False(Colors.HasTile(new(Levels, 7 * 8, 4 * 8)));
        Assert.False(Heights.HasTile(new(0, 7, 4)));
        // This page covers chunks 0 to 7 in both directions, including the one without a valid
        // file.
        Assert.True(Heights.HasTile(new(3, 0, 0)));
        Assert.True(Colors.HasGaps);
        // The two reports may come in either order, so both are taken before they are compared.
        string[] messages = [TakeProblem(), TakeProblem()];
        Assert.Contains(messages, line => line.Contains("Heightmap/Land_mip0_7_4_H.ab"));
        Assert.Contains(messages, line => line.Contains("Material/Land_mip0_7_4.ab"));
    }

    /// <summary>Returns the center of a chunk, slightly above the terrain.</summary>
    static Vector3 CenterOf(int x, int z) => origin + new Vector3((x + 0.5f) * ChunkSize, 5f, (z + 0.5f) * ChunkSize);

    /// <summary>
    /// The array is filled from its start, and the first null ends the requests of the update.
    /// </summary>
    static IEnumerable<TexturePage> RequestedPages(RVTRequest?[] requests) =>
        requests
            .TakeWhile(r => r is not null)
            .Select(r => new TexturePage(0, (int)r!.vAddress & 0xFFF, (int)r.vAddress >> 12).GetContainingPage(r.mipLevel));

    /// <summary>Updates the volume with a view of the complete map and fine tiles around a position.</summary>
    void UpdateVolume(Vector3 cameraPosition)
    {
        // The view is the same for every camera position, so requests differ by distance and not
        // by what is in view.
        var topView = Matrix4x4.TRS(new(0f, 900f, 0f), Quaternion.Euler(-90f, 0f, 0f), Vector3.one);
        volume.Update(cameraPosition, topView, Matrix4x4.Ortho(-900f, 900f, -900f, 900f, 1f, 2000f));
    }

    /// <summary>Runs the worker's update and publishes the tiles. Returns whether there were tiles to paint.</summary>
    bool RunUpdate(Vector3 cameraPosition)
    {
        UpdateVolume(cameraPosition);
        system.SetRequestData(volume.m_ColorSpaceID, volume.m_ColorRequests);
        system.SetRequestData(volume.m_HeightSpaceID, volume.m_HeightRequests);
        system.Update(++updateCount);
        bool hasTiles = !Colors.Tiles.UploadTiles.IsEmpty || !Heights.Tiles.UploadTiles.IsEmpty;
        Colors.UploadPageTable();
        Heights.UploadPageTable();
        return hasTiles;
    }

    /// <summary>
    /// Each check of the condition follows an update of its own.
    /// </summary>
    void UpdateUntil(Vector3 cameraPosition, Func<bool> condition) =>
        RunFramesUntil(() =>
        {
            RunUpdate(cameraPosition);
            return condition();
        });
}
