using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Ground;

/// <summary>Compares terrain that is drawn from cached tiles with the same terrain blended directly.</summary>
public sealed class TerrainTileTests : PipelineTest
{
    const int ChunkSize = 32;

    /// <summary>A shader in which each position has a unique color, so that a wrong tile is noticed.</summary>
    internal const string PatternShader = """
        @include "ObjectShader.glsl"
        @include "GroundTiles.glsl"
        #ifdef VERTEX
        vec3 MovedVertex(vec3 position) { return position; }
        #else
        void CutOut(Point p) { }
        uniform float _Shade;
        Ground BlendGround(vec2 place)
        {
            return Ground(vec3(place / 64.0 + 0.5, 0.5 + 0.3 * sin(place.x * 0.7)) * (1.0 - _Shade), vec2(0.0), 0.0);
        }
        #endif
        @pass Forward
        @tag LightMode UniversalForward
        @include "passes/Points.glsl"
        @fragment
        out vec4 color;
        void main() { color = vec4(ReadGround(ReadPoint().position.xz).albedo, 1.0); }
        @include "passes/GroundTile.glsl"
        """;

    readonly PassList passes = new();
    readonly Camera camera;
    readonly SandboxRVT map;
    readonly RenderTexture target;
    readonly Material material;
    readonly SceneObject removableChunk;

    public TerrainTileTests()
    {
        config.m_RendererFeatures.Add(passes);
        camera = AddCamera(new(0f, 6f, -20f), Vector3.zero);
        camera.sceneObject.tag = "MainCamera";
        camera.targetTexture = target = new(64, 48, 24, GraphicsFormat.R8G8B8A8_UNorm);
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>().renderPostProcessing = false;
        map = new SceneObject("RVTVolume-").AddComponent<SandboxRVT>();
        (map.m_MapOrigin, map.m_MapChunkSize, map.m_MapSizeInChunks) = (new(-ChunkSize, 0f, -ChunkSize), ChunkSize, new(2, 2));
        map.LODSettings = [8, 16, 32, 64];
        material = CreateMaterial(PatternShader);
        removableChunk = AddChunk(-1, -1);
        AddChunk(0, -1);
        AddChunk(-1, 0);
        AddChunk(0, 0);
    }

    /// <summary>
    /// Checks each frame of a camera flight with turns and jumps, including frames in which most tiles are missing.
    /// </summary>
    [Fact]
    public void TilesMatchBlendedLayersDuringFlight()
    {
        int framesWithTiles = 0;
        for (int i = 0; i < 60; i++)
        {
            DrawFrame();
            framesWithTiles += map.RVTSystem.GetSpace(0).IsDisplayable ? 1 : 0;
            AssertMatchesBlendedLayers();
            if (i % 20 == 19)
                camera.transform.position = new(10f - i, 4f, i - 40f);
            camera.transform.position += new Vector3(0f, 0f, 0.4f);
            RotateCamera(i % 20 > 14 ? 4f : 0f);
        }
        Assert.InRange(framesWithTiles, 20, 59);
    }

    /// <summary>The map is disabled while its scene is not the active one. Its chunks are still loaded and unloaded.</summary>
    [Fact]
    public void TerrainMatchesBlendedLayersWhileMapIsDisabled()
    {
        Engine.Object.Destroy(removableChunk);
        camera.transform.position = new(0f, 6f, 4f);
        for (int i = 0; i < 20; i++)
            DrawFrame();
        map.sceneObject.SetActive(false);
        AddChunk(-1, -1);
        RotateCamera(180f);
        DrawFrame();
        AssertMatchesBlendedLayers();
        map.sceneObject.SetActive(true);
        for (int i = 0; i < 20; i++)
        {
            DrawFrame();
            AssertMatchesBlendedLayers();
        }
        Assert.True(map.RVTSystem.GetSpace(0).IsDisplayable);
    }

    /// <summary>Scripts may report a chunk as unloaded shortly before it disappears.</summary>
    [Fact]
    public void UnloadedChunkIsShownUntilItIsRemoved()
    {
        Engine.Frame.Run(0.0);
        map.OnTerrainUnLoaded(-1, -1);
        for (int i = 0; i < 30; i++)
        {
            DrawFrame();
            AssertMatchesBlendedLayers();
        }
        Assert.True(map.RVTSystem.GetSpace(0).IsDisplayable);
    }

    [Fact]
    public void TilesArePaintedOnlyIfMissing()
    {
        for (int i = 0; i < 20; i++)
            DrawFrame();
        Assert.True(map.RVTSystem.GetSpace(0).IsDisplayable);
        Assert.DoesNotContain("Runtime VirtualTexture", passes.Names);
        RotateCamera(180f);
        DrawFrame();
        Assert.Contains("Runtime VirtualTexture", passes.Names);
    }

    /// <summary>The worker determines the next tiles while the frame is presented, which takes the most time.</summary>
    [Fact]
    public void TilesArePaintedInEveryFrameUntilComplete() =>
        RunWithGameFrames(() =>
        {
            Engine.Frame.Run(0.0);
            do
            {
                Engine.Frame.Run(0.0);
                Assert.Contains("Runtime VirtualTexture", passes.Names);
            } while (!map.RVTSystem.GetSpace(0).IsDisplayable);
        });

    /// <summary>The new chunk appears while the last missing tiles are painted.</summary>
    [Fact]
    public void ChunkAddedDuringPaintingIsShownCorrectly()
    {
        Engine.Object.DestroyImmediate(removableChunk);
        RunWithGameFrames(() =>
        {
            do Engine.Frame.Run(0.0);
            while (!map.RVTSystem.GetSpace(0).IsComplete);
            AddChunk(-1, -1);
            Engine.Frame.Run(0.0);
            AssertMatchesBlendedLayers();
        });
    }

    [Fact]
    public void UnregisteredChunkDoesNotUseTiles()
    {
        Engine.Object.DestroyImmediate(removableChunk.GetComponent<SandBoxTerrain>()!);
        for (int i = 0; i < 20; i++)
            DrawFrame();
        Assert.True(map.RVTSystem.GetSpace(0).IsDisplayable);
        AssertMatchesBlendedLayers();
        // Tiles keep the colors with which they were painted, so a changed shade only affects terrain that is not read from
        // tiles.
        Color[] initialPixels = PixelsOf(target);
        Shader.SetGlobalFloat("_Shade", 0.5f);
        DrawFrame();
        Color[] finalPixels = PixelsOf(target);
        Shader.SetGlobalFloat("_Shade", 0f);
        int lastColumn = target.width - 1;
        Assert.NotEqual(initialPixels[0], finalPixels[0]);
        Assert.Equal(initialPixels[lastColumn], finalPixels[lastColumn]);
    }

    /// <summary>The map is released when another scene becomes active, while the camera may still draw.</summary>
    [Fact]
    public void ReleasedTilesAreRepaintedWhileSceneContinues()
    {
        for (int i = 0; i < 20; i++)
            DrawFrame();
        Assert.True(map.RVTSystem.GetSpace(0).IsDisplayable);
        map.Dispose();
        Assert.False(map.RVTSystem.GetSpace(0).IsDisplayable);
        // Here a script released the map, and the scene continues.
        for (int i = 0; i < 20; i++)
            DrawFrame();
        Assert.True(map.RVTSystem.GetSpace(0).IsDisplayable);
    }

    /// <summary>A script can add a decal at run time.</summary>
    [Fact]
    public void NewDecalIsVisibleBeforeTilesContainIt()
    {
        for (int i = 0; i < 20; i++)
            DrawFrame();
        Assert.True(map.RVTSystem.GetSpace(0).IsDisplayable);
        Color[] initialPixels = PixelsOf(target);
        AddDecal();
        DrawFrame();
        Assert.NotEqual(initialPixels, PixelsOf(target));
        AssertMatchesBlendedLayers();
    }

    [Fact]
    public void MovedDecalIsShownAtNewPosition()
    {
        SceneObject decal = AddPaintedDecal();
        Color[] initialPixels = PixelsOf(target);
        decal.transform.position += new Vector3(0f, 0f, -6f);
        for (int i = 0; i < 20; i++)
        {
            DrawFrame();
            Assert.NotEqual(initialPixels, PixelsOf(target));
            AssertMatchesBlendedLayers();
        }
        Assert.True(map.RVTSystem.GetSpace(0).IsDisplayable);
    }

    /// <summary>A script can change the material of a decal, for example to fade the decal.</summary>
    [Fact]
    public void DecalMaterialChangeIsVisible()
    {
        SceneObject decal = AddPaintedDecal();
        decal.GetComponent<MeshRenderer>()!.material!.SetFloat("_Alpha", 0f);
        for (int i = 0; i < 20; i++)
        {
            DrawFrame();
            AssertMatchesBlendedLayers();
        }
        Assert.True(map.RVTSystem.GetSpace(0).IsDisplayable);
    }

    /// <summary>A copy of a decal must be visible immediately, although the tiles contain only the original decal.</summary>
    [Fact]
    public void CopiedDecalIsVisible()
    {
        SceneObject decal = AddPaintedDecal();
        Color[] initialPixels = PixelsOf(target);
        Engine.Object.Instantiate(decal).transform.position = decal.transform.position + new Vector3(0f, 0f, -6f);
        DrawFrame();
        Assert.NotEqual(initialPixels, PixelsOf(target));
    }

    /// <summary>
    /// A changed material makes the existing tiles outdated. They must not be shown any more, even if no feature paints new
    /// tiles.
    /// </summary>
    [Fact]
    public void OutdatedTilesAreNotShownWithoutPainter()
    {
        for (int i = 0; i < 20; i++)
            DrawFrame();
        Assert.True(map.RVTSystem.GetSpace(0).IsDisplayable);
        config.m_RendererFeatures.OfType<RenderFeatureRVT>().Single().Enable = false;
        removableChunk.GetComponent<MeshRenderer>()!.sharedMaterial = CreateMaterial(
            PatternShader.Replace("0.3 * sin", "0.1 * sin")
        );
        DrawFrame();
        AssertMatchesBlendedLayers();
    }

    void RotateCamera(float degrees) => camera.transform.rotation = Quaternion.Euler(0f, degrees, 0f) * camera.transform.rotation;

    SceneObject AddChunk(int x, int z)
    {
        var chunk = new SceneObject("Chunk");
        chunk.transform.position = new((x + 0.5f) * ChunkSize, 0f, (z + 0.5f) * ChunkSize);
        chunk.transform.rotation = Quaternion.Euler(90f, 0f, 0f);
        chunk.transform.localScale = Vector3.one * (ChunkSize / 2f);
        chunk.AddComponent<MeshFilter>().sharedMesh = Shapes.Quad;
        chunk.AddComponent<MeshRenderer>().sharedMaterial = material;
        SandBoxTerrain terrain = chunk.AddComponent<SandBoxTerrain>();
        (terrain.m_VolumeName, terrain.m_PositionID) = (map.name, new(x, z));
        return chunk;
    }

    static SceneObject AddDecal()
    {
        var decal = new SceneObject("Decal");
        decal.transform.SetPositionAndRotation(new(0f, 0.02f, 0f), Quaternion.Euler(90f, 0f, 0f));
        decal.transform.localScale = Vector3.one * 8f;
        decal.AddComponent<MeshFilter>().sharedMesh = Shapes.Quad;
        decal.AddComponent<MeshRenderer>().sharedMaterial = new(Shader.Find("Objects/GroundItem")!);
        decal.AddComponent<BakeToRVTComponent>();
        return decal;
    }

    /// <summary>Adds a decal and draws until the tiles contain it.</summary>
    SceneObject AddPaintedDecal()
    {
        SceneObject decal = AddDecal();
        decal.layer = LayerMask.NameToLayer("Decal");
        decal.transform.SetParent(removableChunk.transform);
        for (int i = 0; i < 20; i++)
            DrawFrame();
        Assert.True(map.RVTSystem.GetSpace(0).IsDisplayable);
        return decal;
    }

    void AssertMatchesBlendedLayers()
    {
        Color[] tilePixels = PixelsOf(target);
        NimbraAdditionalCameraData.RenderTerrainWithRVT = false;
        CameraRendering.RenderFrame();
        NimbraAdditionalCameraData.RenderTerrainWithRVT = true;
        Color[] blendedPixels = PixelsOf(target);
        for (int pixel = 0; pixel < tilePixels.Length; pixel++)
            AssertNear(blendedPixels[pixel], tilePixels[pixel]);
    }

    static void AssertNear(Color expected, Color actual) =>
        Assert.True(((Vector4)expected - (Vector4)actual).magnitude < 0.05f, $"Expected {expected}, but the color was {actual}.");

    void DrawFrame()
    {
        Engine.Frame.Run(0.0);
        WaitForWorker();
        CameraRendering.RenderFrame();
    }

    /// <summary>
    /// Runs a test with cameras that render within the engine's frame, as in the game. The worker finishes before the frame is
    /// presented.
    /// </summary>
    void RunWithGameFrames(Action test)
    {
        Engine.Frame.Rendering.Add(CameraRendering.RenderFrame);
        Engine.Frame.Present.Add(WaitForWorker, order: -1);
        try
        {
            test();
        }
        finally
        {
            Engine.Frame.Rendering.Remove(CameraRendering.RenderFrame);
            Engine.Frame.Present.Remove(WaitForWorker);
        }
    }

    void WaitForWorker() => Assert.True(SpinWait.SpinUntil(() => map.RVTSystem.m_Updated, 60000));
}
