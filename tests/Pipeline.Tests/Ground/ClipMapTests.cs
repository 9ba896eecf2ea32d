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
    readonly RenderTexture picture;
    readonly Material material = MaterialOf(GroundTilesTests.Pattern);

    public ClipMapTests()
    {
        camera = AddCamera(new(3f, 4f, -9f), new(-4f, 0f, 6f));
        camera.sceneObject.tag = "MainCamera";
        camera.targetTexture = picture = new(128, 96, 24, GraphicsFormat.R8G8B8A8_UNorm);
        SceneObject ground = new("Ground");
        ground.transform.rotation = Quaternion.Euler(90f, 0f, 0f);
        ground.transform.localScale = Vector3.one * (Pages / 2f);
        ground.AddComponent<MeshFilter>().sharedMesh = Shapes.Quad;
        MeshRenderer shown = ground.AddComponent<MeshRenderer>();
        shown.sharedMaterial = material;
        TerrainInfo.SetPainted(shown);
    }

    /// <summary>The second case is near the edge of the terrain, where the windows of the clip map extend beyond it.</summary>
    [Theory]
    [InlineData(35, 23)]
    [InlineData(62, 1)]
    public void ShowsTheSameTilesAsTheWholeTable(int x, int z)
    {
        camera.transform.position = new(x - Pages / 2f, 4f, z - Pages / 2f);
        Color[] direct = Show(PageTableType.Direct, new(x, z));
        Assert.Equal(direct, Show(PageTableType.ClipMap, new(x, z)));
    }

    Color[] Show(PageTableType type, Vector2Int center)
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
        system.GetSpace(0).LookFrom(center);
        RVTRequest?[] wanted = [.. PagesAround(center), null];
        (VirtualTextureSystem.InUse, system.m_EnableRVT) = (system, true);
        for (int frame = 1; !system.GetSpace(0).IsShown; frame++)
        {
            system.SetRequestData(0, wanted);
            system.Update(frame);
            do RenderFrame();
            while (system.PendingData());
        }
        Color[] pixels = PixelsOf(picture);
        // Tiles keep the colors with which they were painted. A changed shade therefore reveals pixels that were not read from
        // tiles.
        Shader.SetGlobalFloat("_Shade", 0.5f);
        RenderFrame();
        Shader.SetGlobalFloat("_Shade", 0f);
        Assert.Equal(pixels, PixelsOf(picture));
        system.Dispose();
        return pixels;
    }

    IEnumerable<RVTRequest> PagesAround(Vector2Int center)
    {
        for (int level = 0; level <= Levels; level++)
        for (int i = 0; i < ClipMap.Side * ClipMap.Side; i++)
        {
            bool isWhole = level == Levels;
            int x = (isWhole ? 0 : ClipMap.FirstPage(center.x, level)) + i % ClipMap.Side << level;
            int z = (isWhole ? 0 : ClipMap.FirstPage(center.y, level)) + i / ClipMap.Side << level;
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
