/*
 * Draws the same terrain once with a direct page table and once with a clip map, and requires
 * identical pixels. RenderWith builds a virtual texture system for one table type, feeds it the
 * requests from PagesAround until its space can be displayed, and returns the image. It also
 * proves that the image came from tiles, since otherwise two directly blended images would match
 * as well. Both runs share the camera, target and material of the constructor.
 */
using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;
using NimbraRenderer.RVT;

namespace PipelineTests.Ground;

public sealed class ClipMapTests : PipelineTest
{
    const int Pages = 64;
    const int Levels = 3;

    readonly Camera camera;
    readonly RenderTexture target;
    readonly Material material = CreateMaterial(TerrainTileTests.PatternShader);

    public ClipMapTests()
    {
        camera = AddCamera(new(3f, 4f, -9f), new(-4f, 0f, 6f));
        camera.sceneObject.tag = "MainCamera";
        camera.targetTexture = target = new(128, 96, 24, GraphicsFormat.R8G8B8A8_UNorm);
        SceneObject terrain = new("Ground");
        terrain.transform.rotation = Quaternion.Euler(90f, 0f, 0f);
        // The quad spans -1 to 1, so this scale gives 64 units from -32 to 32, one unit per page.
        terrain.transform.localScale = Vector3.one * (Pages / 2f);
        terrain.AddComponent<MeshFilter>().sharedMesh = Shapes.Quad;
        MeshRenderer renderer = terrain.AddComponent<MeshRenderer>();
        renderer.sharedMaterial = material;
        TerrainInfo.EnableTiles(renderer);
    }

    /// <summary>The second case is near the edge of the terrain, where the windows of the clip map extend beyond it.</summary>
    [Theory]
    [InlineData(35, 23)]
    [InlineData(62, 1)]
    public void ClipMapShowsSameTilesAsDirectTable(int x, int z)
    {
        // Page 35 lies at x = 35 - 32 = 3, and page 62 at x = 30, two units from the edge. The
        // viewing direction of the constructor stays.
        camera.transform.position = new(x - Pages / 2f, 4f, z - Pages / 2f);
        Color[] direct = RenderWith(PageTableType.Direct, new(x, z));
        Assert.Equal(direct, RenderWith(PageTableType.ClipMap, new(x, z)));
    }

    Color[] RenderWith(PageTableType type, Vector2Int center)
    {
        VirtualTextureSystem system = new() { PackedVTOriginUniform = new(-Pages / 2f, -Pages / 2f, 1f / Pages, 1f / Pages) };
        RVTPararms settings = new()
        {
            terrainTileSize = 1,
            tileSize = 32,
            pageTableSize = Pages,
            tilesPerSide = 20,
            maxMipLevel = Levels,
            pageTableType = type,
        };
        system.CreateVirtualTexture(settings, null, null);
        system.GetSpace(0).SetCameraPosition(center);
        RVTRequest?[] requests = [.. PagesAround(center), null];
        (VirtualTextureSystem.Current, system.m_EnableRVT) = (system, true);
        // Each pass hands over the requests, lets Update process them, and renders at least once,
        // until no data is pending. The loop ends only when the space becomes displayable.
        for (int frame = 1; !system.GetSpace(0).IsDisplayable; frame++)
        {
            system.SetRequestData(0, requests);
            system.Update(frame);
            do RenderFrame();
            while (system.PendingData());
        }
        Color[] pixels = PixelsOf(target);
        // Tiles keep the colors with which they were painted. A changed shade therefore reveals pixels that were not read from
        // tiles.
        Shader.SetGlobalFloat("_Shade", 0.5f);
        RenderFrame();
        // The value is global and is reset before the assertion, so a failure here does not carry
        // it into other tests.
        Shader.SetGlobalFloat("_Shade", 0f);
        Assert.Equal(pixels, PixelsOf(target));
        system.Dispose();
        return pixels;
    }

    IEnumerable<RVTRequest> PagesAround(Vector2Int center)
    {
        for (int level = 0; level <= Levels; level++)
        for (int i = 0; i < ClipMap.WindowSize * ClipMap.WindowSize; i++)
        {
            bool isCoarsest = level == Levels;
            // The addition comes before the shift, which converts a page of this level to level 0
            // pages: on level 2, page 5 + 3 gives 8 << 2 = 32.
            int x = (isCoarsest ? 0 : ClipMap.GetFirstPage(center.x, level)) + i % ClipMap.WindowSize << level;
            int z = (isCoarsest ? 0 : ClipMap.GetFirstPage(center.y, level)) + i / ClipMap.WindowSize << level;
            // Windows near the edge also yield negative or too large pages, which must not be
            // turned into addresses.
            if (x >= 0 && x < Pages && z >= 0 && z < Pages)
                yield return new()
                {
                    vAddress = RVTRequest.Address(x, z),
                    mipLevel = (byte)level,
                    mat = material,
                };
        }
    }
}
