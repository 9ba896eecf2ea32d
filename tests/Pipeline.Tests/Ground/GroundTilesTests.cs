using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Ground;

/// <summary>Compares terrain that is drawn from cached tiles with the same terrain blended directly.</summary>
public sealed class GroundTilesTests : PipelineTest
{
    const int Chunk = 32;

    /// <summary>A shader in which each position has a unique color, so that a wrong tile is noticed.</summary>
    internal const string Pattern = """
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
    readonly RenderTexture picture;
    readonly Material material;
    readonly SceneObject late;

    public GroundTilesTests()
    {
        config.m_RendererFeatures.Add(passes);
        camera = AddCamera(new(0f, 6f, -20f), Vector3.zero);
        camera.sceneObject.tag = "MainCamera";
        camera.targetTexture = picture = new(64, 48, 24, GraphicsFormat.R8G8B8A8_UNorm);
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>().renderPostProcessing = false;
        map = new SceneObject("RVTVolume-").AddComponent<SandboxRVT>();
        (map.m_MapOrigin, map.m_MapChunkSize, map.m_MapSizeInChunks) = (new(-Chunk, 0f, -Chunk), Chunk, new(2, 2));
        map.LODSettings = [8, 16, 32, 64];
        material = MaterialOf(Pattern);
        late = AddChunk(-1, -1);
        AddChunk(0, -1);
        AddChunk(-1, 0);
        AddChunk(0, 0);
    }

    /// <summary>
    /// Checks each frame of a camera flight with turns and jumps, including frames in which most tiles are missing.
    /// </summary>
    [Fact]
    public void LooksLikeBlendedGroundAtAnyMoment()
    {
        int fromTiles = 0;
        for (int i = 0; i < 60; i++)
        {
            Draw();
            fromTiles += map.RVTSystem.GetSpace(0).IsShown ? 1 : 0;
            AssertLooksBlended();
            if (i % 20 == 19)
                camera.transform.position = new(10f - i, 4f, i - 40f);
            camera.transform.position += new Vector3(0f, 0f, 0.4f);
            Turn(i % 20 > 14 ? 4f : 0f);
        }
        Assert.InRange(fromTiles, 20, 59);
    }

    /// <summary>The map is disabled while its scene is not the active one. Its chunks are still loaded and unloaded.</summary>
    [Fact]
    public void LooksLikeBlendedGroundWhileTheMapIsOffAndAfterwards()
    {
        Engine.Object.Destroy(late);
        camera.transform.position = new(0f, 6f, 4f);
        for (int i = 0; i < 20; i++)
            Draw();
        map.sceneObject.SetActive(false);
        AddChunk(-1, -1);
        Turn(180f);
        Draw();
        AssertLooksBlended();
        map.sceneObject.SetActive(true);
        for (int i = 0; i < 20; i++)
        {
            Draw();
            AssertLooksBlended();
        }
        Assert.True(map.RVTSystem.GetSpace(0).IsShown);
    }

    /// <summary>Scripts may report a chunk as unloaded shortly before it disappears.</summary>
    [Fact]
    public void GroundOfAChunkThatIsGoneIsShownAsLongAsItIsThere()
    {
        Engine.Frame.Run(0.0);
        map.OnTerrainUnLoaded(-1, -1);
        for (int i = 0; i < 30; i++)
        {
            Draw();
            AssertLooksBlended();
        }
        Assert.True(map.RVTSystem.GetSpace(0).IsShown);
    }

    [Fact]
    public void WorksOnlyWhereSomethingIsMissing()
    {
        for (int i = 0; i < 20; i++)
            Draw();
        Assert.True(map.RVTSystem.GetSpace(0).IsShown);
        Assert.DoesNotContain("Runtime VirtualTexture", passes.Names);
        Turn(180f);
        Draw();
        Assert.Contains("Runtime VirtualTexture", passes.Names);
    }

    /// <summary>The worker determines the next tiles while the frame is presented, which takes the most time.</summary>
    [Fact]
    public void PaintsInEveryFrameUntilAllIsThere() =>
        DrawAsTheGame(() =>
        {
            Engine.Frame.Run(0.0);
            do
            {
                Engine.Frame.Run(0.0);
                Assert.Contains("Runtime VirtualTexture", passes.Names);
            } while (!map.RVTSystem.GetSpace(0).IsShown);
        });

    /// <summary>The new chunk appears while the last missing tiles are painted.</summary>
    [Fact]
    public void GroundThatComesWhileTheLastTilesArePaintedLooksBlended()
    {
        Engine.Object.DestroyImmediate(late);
        DrawAsTheGame(() =>
        {
            do Engine.Frame.Run(0.0);
            while (!map.RVTSystem.GetSpace(0).IsComplete);
            AddChunk(-1, -1);
            Engine.Frame.Run(0.0);
            AssertLooksBlended();
        });
    }

    [Fact]
    public void OnlyGroundThatTheMapKnowsIsReadFromTiles()
    {
        Engine.Object.DestroyImmediate(late.GetComponent<SandBoxTerrain>()!);
        for (int i = 0; i < 20; i++)
            Draw();
        Assert.True(map.RVTSystem.GetSpace(0).IsShown);
        AssertLooksBlended();
        // Tiles keep the colors with which they were painted, so a changed shade only affects terrain that is not read from
        // tiles.
        Color[] before = PixelsOf(picture);
        Shader.SetGlobalFloat("_Shade", 0.5f);
        Draw();
        Color[] after = PixelsOf(picture);
        Shader.SetGlobalFloat("_Shade", 0f);
        int last = picture.width - 1;
        Assert.NotEqual(before[0], after[0]);
        Assert.Equal(before[last], after[last]);
    }

    /// <summary>The map is released when another scene becomes active, while the camera may still draw.</summary>
    [Fact]
    public void TilesThatAreGivenBackAreMadeAgainWhereTheSceneGoesOn()
    {
        for (int i = 0; i < 20; i++)
            Draw();
        Assert.True(map.RVTSystem.GetSpace(0).IsShown);
        map.Dispose();
        Assert.False(map.RVTSystem.GetSpace(0).IsShown);
        // Here a script released the map, and the scene continues.
        for (int i = 0; i < 20; i++)
            Draw();
        Assert.True(map.RVTSystem.GetSpace(0).IsShown);
    }

    /// <summary>A script can add a decal at run time.</summary>
    [Fact]
    public void ADecalThatNoTileKnowsIsSeen()
    {
        for (int i = 0; i < 20; i++)
            Draw();
        Assert.True(map.RVTSystem.GetSpace(0).IsShown);
        Color[] before = PixelsOf(picture);
        AddDecal();
        Draw();
        Assert.NotEqual(before, PixelsOf(picture));
        AssertLooksBlended();
    }

    [Fact]
    public void ADecalThatIsMovedTakesItsPictureAlong()
    {
        SceneObject decal = AddPaintedDecal();
        Color[] before = PixelsOf(picture);
        decal.transform.position += new Vector3(0f, 0f, -6f);
        for (int i = 0; i < 20; i++)
        {
            Draw();
            Assert.NotEqual(before, PixelsOf(picture));
            AssertLooksBlended();
        }
        Assert.True(map.RVTSystem.GetSpace(0).IsShown);
    }

    /// <summary>A script can fade a decal in this way.</summary>
    [Fact]
    public void ADecalThatGetsAnotherMaterialIsSeenWithIt()
    {
        SceneObject decal = AddPaintedDecal();
        decal.GetComponent<MeshRenderer>()!.material!.SetFloat("_Alpha", 0f);
        for (int i = 0; i < 20; i++)
        {
            Draw();
            AssertLooksBlended();
        }
        Assert.True(map.RVTSystem.GetSpace(0).IsShown);
    }

    /// <summary>The tiles contain only the original decal.</summary>
    [Fact]
    public void ACopyOfADecalIsSeen()
    {
        SceneObject decal = AddPaintedDecal();
        Color[] before = PixelsOf(picture);
        Engine.Object.Instantiate(decal).transform.position = decal.transform.position + new Vector3(0f, 0f, -6f);
        Draw();
        Assert.NotEqual(before, PixelsOf(picture));
    }

    /// <summary>The existing tiles become outdated.</summary>
    [Fact]
    public void LooksLikeBlendedGroundWhileNobodyPaints()
    {
        for (int i = 0; i < 20; i++)
            Draw();
        Assert.True(map.RVTSystem.GetSpace(0).IsShown);
        config.m_RendererFeatures.OfType<RenderFeatureRVT>().Single().Enable = false;
        late.GetComponent<MeshRenderer>()!.sharedMaterial = MaterialOf(Pattern.Replace("0.3 * sin", "0.1 * sin"));
        Draw();
        AssertLooksBlended();
    }

    void Turn(float degrees) => camera.transform.rotation = Quaternion.Euler(0f, degrees, 0f) * camera.transform.rotation;

    SceneObject AddChunk(int x, int z)
    {
        var chunk = new SceneObject("Chunk");
        chunk.transform.position = new((x + 0.5f) * Chunk, 0f, (z + 0.5f) * Chunk);
        chunk.transform.rotation = Quaternion.Euler(90f, 0f, 0f);
        chunk.transform.localScale = Vector3.one * (Chunk / 2f);
        chunk.AddComponent<MeshFilter>().sharedMesh = Shapes.Quad;
        chunk.AddComponent<MeshRenderer>().sharedMaterial = material;
        SandBoxTerrain ground = chunk.AddComponent<SandBoxTerrain>();
        (ground.m_VolumeName, ground.m_PositionID) = (map.name, new(x, z));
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
        decal.transform.SetParent(late.transform);
        for (int i = 0; i < 20; i++)
            Draw();
        Assert.True(map.RVTSystem.GetSpace(0).IsShown);
        return decal;
    }

    void AssertLooksBlended()
    {
        Color[] tiles = PixelsOf(picture);
        NimbraAdditionalCameraData.RenderTerrainWithRVT = false;
        CameraRendering.RenderFrame();
        NimbraAdditionalCameraData.RenderTerrainWithRVT = true;
        Color[] blended = PixelsOf(picture);
        for (int pixel = 0; pixel < tiles.Length; pixel++)
            AssertNear(blended[pixel], tiles[pixel]);
    }

    static void AssertNear(Color expected, Color actual) =>
        Assert.True(((Vector4)expected - (Vector4)actual).magnitude < 0.05f, $"Expected {expected}, but the color was {actual}.");

    void Draw()
    {
        Engine.Frame.Run(0.0);
        WaitForWorker();
        CameraRendering.RenderFrame();
    }

    /// <summary>
    /// Runs a test with cameras that render within the engine's frame, as in the game. The worker finishes before the frame is
    /// presented.
    /// </summary>
    void DrawAsTheGame(Action test)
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
