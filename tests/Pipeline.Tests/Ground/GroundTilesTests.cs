using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Ground;

/// <summary>Ground that is drawn from tiles beside the same ground blended as it is drawn.</summary>
public sealed class GroundTilesTests : PipelineTest
{
    const int Chunk = 32;

    /// <summary>Each place has a colour of its own, so that none can stand for another.</summary>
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

    /// <summary>In every frame of a flight with turns and jumps, those included in which most tiles are missing.</summary>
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

    /// <summary>As in a scene that is not the active one for a while. Its chunks come and go all the same.</summary>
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

    /// <summary>Scripts may say so a little early.</summary>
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

    /// <summary>What comes next is found while the picture goes to the window, which takes longest.</summary>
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

    /// <summary>Those are all that was missing before it came.</summary>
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
        // The tiles keep what they were painted with.
        Color[] before = PixelsOf(picture);
        Shader.SetGlobalFloat("_Shade", 0.5f);
        Draw();
        Color[] after = PixelsOf(picture);
        Shader.SetGlobalFloat("_Shade", 0f);
        int last = picture.width - 1;
        Assert.NotEqual(before[0], after[0]);
        Assert.Equal(before[last], after[last]);
    }

    /// <summary>As when another scene becomes the active one while the camera still draws.</summary>
    [Fact]
    public void TilesThatAreGivenBackAreMadeAgainWhereTheSceneGoesOn()
    {
        for (int i = 0; i < 20; i++)
            Draw();
        Assert.True(map.RVTSystem.GetSpace(0).IsShown);
        map.Dispose();
        Assert.False(map.RVTSystem.GetSpace(0).IsShown);
        // It was a script, and the scene goes on.
        for (int i = 0; i < 20; i++)
            Draw();
        Assert.True(map.RVTSystem.GetSpace(0).IsShown);
    }

    /// <summary>As one that a script lays there in the middle of the game.</summary>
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

    /// <summary>As one that a script lets fade.</summary>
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

    /// <summary>The tiles show the original alone.</summary>
    [Fact]
    public void ACopyOfADecalIsSeen()
    {
        SceneObject decal = AddPaintedDecal();
        Color[] before = PixelsOf(picture);
        Engine.Object.Instantiate(decal).transform.position = decal.transform.position + new Vector3(0f, 0f, -6f);
        Draw();
        Assert.NotEqual(before, PixelsOf(picture));
    }

    /// <summary>The tiles that are there get older and older.</summary>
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

    /// <summary>The tiles show it.</summary>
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
        Assert.True(((Vector4)expected - (Vector4)actual).magnitude < 0.05f, $"{actual} in place of {expected}");

    void Draw()
    {
        Engine.Frame.Run(0.0);
        WaitForWorker();
        CameraRendering.RenderFrame();
    }

    /// <summary>Cameras draw within the frame, and the worker is done when the picture is at the window.</summary>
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
