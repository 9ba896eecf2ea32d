/*
 * Tests how virtual texture components choose, request and repaint terrain tiles, and how they
 * react to scene changes, height measurement and invalid sizes. The constructor sets up a material
 * and a camera looking straight down, and registers the class as an asset resolver until Dispose.
 * AddTerrain builds the flat boxes that serve as ground. Component tests advance the engine with
 * Frame.Run, and TilesToPaint and PublishAndUpdate alternate frames with the worker until tiles
 * are ready, while the volume tests call DetailSceneRVTVolume directly.
 */
using Engine;
using EngineTests;
using EngineTests.Rendering;
using NimbraRenderer;
using NimbraRenderer.RVT;

namespace GroundTests;

public sealed class TerrainComponentTests : EngineTest, IAssetResolver
{
    /// <summary>
    /// Shared by all boxes from AddTerrain, so tests can compare the material of a tile by
    /// reference.
    /// </summary>
    readonly Material material;
    readonly Camera camera;

    public TerrainComponentTests()
    {
        material = new(Shader.Find("Copy")!);
        camera = new SceneObject("Camera") { tag = "MainCamera" }.AddComponent<Camera>();
        // Above the centre of chunk (1, 0) when chunks measure 16 units: x from 16 to 32 and z
        // from 0 to 16.
        camera.transform.SetPositionAndRotation(new(24f, 50f, 8f), Quaternion.Euler(90f, 0f, 0f));
        Resources.AddResolver(this);
    }

    public Engine.Object? Resolve(string path, Type type) => null;

    /// <summary>
    /// Supplies an empty scene that TerrainWorksOnlyInActiveScene can load and activate without a
    /// file.
    /// </summary>
    public SceneFile? FindScene(string name) =>
        name == "Elsewhere" ? new("scenes/Elsewhere.json", """{"objects":[]}"""u8.ToArray()) : null;

    public override void Dispose()
    {
        // Undoes the registration in the constructor, so that later tests do not look up assets in
        // this instance.
        Resources.RemoveResolver(this);
        base.Dispose();
    }

    /// <summary>The chunk precedes its map in the scene, so it starts first.</summary>
    [Fact]
    public void ChunkTilesArePaintedAfterLoading()
    {
        SceneObject chunk = AddTerrain("Chunk", new(24f, 0f, 8f), 16f);
        SceneObject road = AddTerrain("Road", new(20f, 0f, 8f), 2f);
        road.transform.SetParent(chunk.transform);
        road.layer = LayerMask.NameToLayer("Decal");
        SandBoxTerrain terrain = chunk.AddComponent<SandBoxTerrain>();
        (terrain.m_VolumeName, terrain.m_PositionID) = ("Map", new(1, 0));
        SandboxRVT map = new SceneObject("Map").AddComponent<SandboxRVT>();
        (map.m_MapChunkSize, map.m_MapSizeInChunks) = (16f, new(4, 4));
        foreach (TileEntry tile in TilesToPaint(map))
        {
            // A page covers 2 units, so a chunk of 16 units has 8 pages per side. Pages 8 to 15 in
            // x and 0 to 7 in z belong to chunk (1, 0).
            Assert.Equal((1, 0), (tile.page.X / 8, tile.page.Z / 8));
            Assert.Same(material, tile.mat);
            // The road covers x from 19 to 21 and z from 7 to 9.
            bool isOnRoad = Overlaps(tile.page.X, tile.page.Size, 19f, 21f) && Overlaps(tile.page.Z, tile.page.Size, 7f, 9f);
            // A tile without item information counts as having no road. For example, a tile of
            // size 1 at page (9, 3) covers x from 18 to 20 and z from 6 to 8, so it must list the
            // road; at page (8, 3) it ends at x = 18 and must not.
            Assert.Equal(isOnRoad, tile.itemInfo?.Any(item => item.instanceID == road.GetInstanceID()) == true);
        }
        // After the chunk is destroyed, its tiles are not painted any more.
        Engine.Object.Destroy(chunk);
        Frame.Run(0.0);
        map.Refresh();
        // Several rounds give requests made before the destruction time to drain, so that only
        // newly requested tiles could still be pending.
        for (int i = 0; i < 3; i++)
            PublishAndUpdate(map.RVTSystem);
        Assert.False(map.RVTSystem.PendingData());

        // Both comparisons are strict, so a tile that merely touches the edge of the road does not
        // overlap it.
        static bool Overlaps(int page, int size, float from, float to) => page * 2f < to && (page + size) * 2f > from;
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void TilesUseCurrentTerrainMaterial(bool isMap)
    {
        SceneObject terrain = AddTerrain("Ground", new(24f, 0f, 8f), 16f);
        SceneObject holder = new("RVTVolume-");
        RVTComponent component = isMap ? holder.AddComponent<SandboxRVT>() : holder.AddComponent<DetailSceneRVT>();
        if (component is SandboxRVT map)
        {
            (map.m_MapChunkSize, map.m_MapSizeInChunks) = (16f, new(4, 4));
            // The indices must match the position of the terrain: its centre (24, 8) lies in chunk
            // (1, 0).
            map.OnTerrainLoaded(1, 0, terrain);
        }
        else if (component is DetailSceneRVT scene)
        {
            scene.m_Terrain = terrain;
            scene.ExtractTerrainSizeInfo();
        }
        Assert.All(TilesToPaint(component), tile => Assert.Same(material, tile.mat));
        // Empties the queue first. Otherwise tiles requested with the old material could be
        // returned by the second call of TilesToPaint.
        while (component.RVTSystem.PendingData())
            PublishAndUpdate(component.RVTSystem);
        Material newMaterial = new(Shader.Find("Copy")!);
        // Only the renderer is changed and the component is not told, so it has to notice the new
        // material by itself.
        terrain.GetComponent<MeshRenderer>()!.sharedMaterial = newMaterial;
        Assert.All(TilesToPaint(component), tile => Assert.Same(newMaterial, tile.mat));
    }

    [Fact]
    public void TerrainOfInactiveSceneSleeps()
    {
        SceneObject holder = new("RVTVolume-");
        DetailSceneRVT component = holder.AddComponent<DetailSceneRVT>();
        // Takes the holder out of the active scene before its first frame, so the component must
        // go to sleep without creating a space.
        Engine.Object.DontDestroyOnLoad(holder);
        Frame.Run(0.0);
        Assert.True(component.m_Sleeping);
        Assert.False(holder.activeSelf);
        Assert.Equal(0, component.RVTSystem.SpaceCount());
    }

    /// <summary>
    /// The terrain stops while another scene is active, and resumes afterwards even if the cameras have changed in the meantime.
    /// </summary>
    [Fact]
    public void TerrainWorksOnlyInActiveScene()
    {
        Scene initialScene = SceneManager.activeScene;
        DetailSceneRVT component = new SceneObject("RVTVolume-").AddComponent<DetailSceneRVT>();
        component.m_Terrain = AddTerrain("Ground", new(24f, 0f, 8f), 16f);
        // Moving objects call this method before the component has started.
        component.SetParentOffset(0f, 0f, 0f);
        component.ExtractTerrainSizeInfo();
        Frame.Run(0.0);
        Assert.Same(component.RVTSystem, VirtualTextureSystem.Current);
        // Additive loading keeps the initial scene, which is activated again below. No frame runs
        // before the next assertions, so the component has to stop during the scene change itself.
        SceneManager.SetActiveScene(SceneManager.LoadScene("Elsewhere", LoadSceneMode.Additive)!);
        Assert.False(component.sceneObject.activeSelf);
        Assert.Null(VirtualTextureSystem.Current);
        // The camera disappears while the terrain is stopped, and its replacement is created only
        // after the return. A component that held on to the old camera could not resume.
        Engine.Object.Destroy(camera.sceneObject);
        Frame.Run(0.0);
        SceneManager.SetActiveScene(initialScene);
        new SceneObject("Another") { tag = "MainCamera" }.AddComponent<Camera>();
        Frame.Run(0.0);
        Assert.Same(component.RVTSystem, VirtualTextureSystem.Current);
    }

    [Fact]
    public void TileHeightsAreMeasuredFromAbove()
    {
        // The box is centred at y = 2 with a thickness of 1, so its top, the expected height, is
        // at 2.5.
        SceneObject terrain = AddTerrain("Ground", new(10f, 2f, 20f), 20f);
        DetailSceneRVT component = new SceneObject("RVTVolume-").AddComponent<DetailSceneRVT>();
        component.m_Terrain = terrain;
        component.m_MapTileSize = 3;
        // Without a collider, the heights stay unknown instead of being empty.
        component.GenerateTileHeights();
        Assert.Null(component.m_TileHeightInfo);
        Assert.Contains("has no collider", TakeProblem());
        terrain.AddComponent<MeshCollider>();
        // The table is on another layer, so it does not count as terrain.
        AddTerrain("Table", new(5f, 4f, 15f), 4f).AddComponent<MeshCollider>();
        component.GenerateTileHeights();
        Vector2[] heights = component.m_TileHeightInfo!;
        Assert.Equal(8 * 8, heights.Length);
        for (int i = 0; i < heights.Length; i++)
        {
            // A size of 20 units is covered by 7 tiles of 3 units. The eighth tile is empty.
            bool isTerrain = i % 8 < 7 && i / 8 < 7;
            // A minimum above the maximum marks an empty tile, so this comparison tells measured
            // tiles from empty ones.
            Assert.Equal(isTerrain, heights[i].x <= heights[i].y);
            // Six tiles cover 18 units and lie fully on the terrain. The seventh reaches from 18
            // to 21, past the edge at 20, so its exact heights are not checked. The top of the
            // table is at 4.5 and would show up here if it were measured.
            if (i % 8 < 6 && i / 8 < 6)
                Assert.Equal((2.5f, 2.5f), (MathF.Round(heights[i].x, 3), MathF.Round(heights[i].y, 3)));
        }
        Assert.Equal(new(0f, 0f), RVTComponent.GetMinMaxHeight(50, 50, 2, default, 1f));
        Assert.Equal(new(float.MaxValue, -float.MaxValue), RVTComponent.GetMinMaxHeight(0, 0, 0, default, 1f));
    }

    /// <summary>
    /// Each row breaks one thing: no extent, 4500 pages along x, or no tile size. Size 100 with
    /// tile size 2 is valid in MovedSceneRequestsSamePages, so the last row fails because of its
    /// tile size alone.
    /// </summary>
    [Theory]
    [InlineData(0f, 2)]
    [InlineData(9000f, 2)] // more pages than an address can distinguish
    [InlineData(100f, 0)]
    public void TerrainWithInvalidSizeIsRejected(float size, int tileSize)
    {
        // The mesh measures only 1 unit. The size under test comes from the bounds passed to
        // InitVolume.
        TerrainInfo info = new(AddTerrain("Ground", default, 1f).GetComponent<MeshRenderer>()!, material);
        DetailSceneRVTVolume volume = new();
        volume.InitVolume(default, new(default, new(size, 1f, 60f)), 10f, info, tileSize, 128, null);
        Assert.False(volume.m_Valid);
        TakeProblem();
    }

    /// <summary>If the scene and the camera are moved by the same offset, the requested pages do not change.</summary>
    [Fact]
    public void MovedSceneRequestsSamePages()
    {
        TerrainInfo info = new(AddTerrain("Ground", new(50f, 0f, 30f), 100f).GetComponent<MeshRenderer>()!, material);
        DetailSceneRVTVolume volume = new() { LODSettings = [10, 20, 40] };
        volume.InitVolume(default, new(new(50f, 0f, 30f), new(100f, 1f, 60f)), 10f, info, 2, 128, null);
        // Read once, so that the runs differ only in the offsets of the volume and the camera.
        Matrix4x4 projection = camera.projectionMatrix;
        (uint, byte)[] before = RequestedPages(default);
        Assert.NotEmpty(before);
        volume.m_OriginOffset = new(300f, 20f, -70f);
        // With only the volume moved, the camera no longer sees it. This proves that the offset
        // has an effect before the next line moves the camera along.
        Assert.Empty(RequestedPages(default));
        Assert.Equal(before, RequestedPages(volume.m_OriginOffset));

        (uint, byte)[] RequestedPages(Vector3 offset)
        {
            camera.transform.position = new Vector3(24f, 50f, 8f) + offset;
            volume.ApplyChanges();
            volume.Update(camera.transform.position, camera.cameraToWorldMatrix, projection);
            // The used requests stand before the first null. They are copied into a new array, so
            // the result of the first run survives later updates.
            return [.. volume.m_ColorRequests.TakeWhile(r => r is not null).Select(r => (r!.vAddress, r.mipLevel))];
        }
    }

    /// <summary>
    /// Runs a frame so that the component can start, then gives the worker up to ten rounds to
    /// produce tiles. It fails if none appear, so callers never check an empty list, for which
    /// Assert.All would pass.
    /// </summary>
    static TileEntry[] TilesToPaint(RVTComponent component)
    {
        Frame.Run(0.0);
        VirtualTextureSpace colors = component.RVTSystem.GetSpace(0);
        for (int i = 0; i < 10 && colors.Tiles.UploadTiles.IsEmpty; i++)
            PublishAndUpdate(component.RVTSystem);
        Assert.False(colors.Tiles.UploadTiles.IsEmpty);
        return colors.Tiles.UploadTiles.ToArray();
    }

    /// <summary>Discards the pending paint requests and lets the worker run once more.</summary>
    static void PublishAndUpdate(VirtualTextureSystem system)
    {
        system.GetSpace(0).UploadPageTable();
        Frame.Run(0.0);
        // The worker runs outside the frame, so the test waits for its flag. After 60 seconds the
        // assertion fails instead of blocking the test run.
        Assert.True(SpinWait.SpinUntil(() => system.m_Updated, 60000));
    }

    /// <summary>Adds a flat box with a thickness of 1.</summary>
    SceneObject AddTerrain(string name, Vector3 center, float size)
    {
        // No collider is added, because TileHeightsAreMeasuredFromAbove needs terrain without one
        // and adds it later. The centre is also the centre in height, so the top lies 0.5 above
        // it.
        SceneObject terrain = new(name);
        terrain.transform.position = center;
        terrain.transform.localScale = new(size, 1f, size);
        terrain.AddComponent<MeshFilter>().sharedMesh = Shapes.Box;
        terrain.AddComponent<MeshRenderer>().sharedMaterial = material;
        return terrain;
    }
}
