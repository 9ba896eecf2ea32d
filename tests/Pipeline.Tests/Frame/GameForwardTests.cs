using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Frame;

/// <summary>
/// Tests the features that the game's forward renderer adds: layer masks, fur, coarser meshes, and dissolving between two images.
/// </summary>
public class GameForwardTests : PipelineTest
{
    readonly Camera camera;
    readonly DRenderFeatureFowardDrawObject feature;

    public GameForwardTests()
    {
        camera = AddCamera(default, Vector3.forward);
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = Color.black;
        feature = config.m_RendererFeatures.OfType<DRenderFeatureFowardDrawObject>().Single();
    }

    static Color Middle
    {
        get
        {
            RenderFrame();
            return PixelOf(Device.Screen, Width / 2, Height / 2);
        }
    }

    static SceneObject AddSquare(Color color, float distance = 5f)
    {
        SceneObject square = AddBox(new(0f, 0f, distance), new(2f, 2f, 0.1f), color);
        square.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Unlit")!) { color = color };
        return square;
    }

    [Fact]
    public void OnlyWantedLayersAreDrawn()
    {
        SceneObject square = AddSquare(Color.red);
        Assert.Equal(1f, Middle.r);
        config.m_OpaqueLayerMask = ~1;
        Assert.Equal(0f, Middle.r);
        square.layer = 2;
        Assert.Equal(1f, Middle.r);
        square.layer = LayerMask.NameToLayer("Distortion");
        config.m_OpaqueLayerMask = Resources.Load<NBRPRenderConfig>("pipeline/Default.json")!.m_OpaqueLayerMask;
        Assert.Equal(0f, Middle.r);
    }

    [Fact]
    public void WhatACameraLeavesOutHidesNothing()
    {
        const int LeftOut = 2;
        config.m_RendererFeatures.Add(new RenderFeatureDepthPrePass { m_LayerMask = LayerMask.All });
        AddSquare(Color.red, 8f);
        AddSquare(Color.green).layer = LeftOut;
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>().cullingLayerMask = ~(1 << LeftOut);
        Assert.Equal(1f, Middle.r);
    }

    [Theory]
    [InlineData("Objects/Unlit")]
    [InlineData("Objects/Transparent")]
    public void WhatACameraLeavesOutIsNotSeen(string shader)
    {
        AddSun(0f, 0f);
        var own = camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        AddSquare(Color.red).GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find(shader)!) { color = Color.red };
        Assert.InRange(Middle.r, 0.5f, 1f);
        own.cullingLayerMask = LayerMask.GetMask("UI");
        Assert.Equal(0f, Middle.r);
    }

    [Theory]
    [InlineData(10, 7)]
    [InlineData(4, 3)]
    [InlineData(1, 0)]
    public void FurIsDrawnInShells(int count, int shells)
    {
        SceneObject cat = AddSquare(Color.red);
        cat.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Fur")!);
        feature.m_FurDrawCount = count;
        RenderFrame();
        Device.Present();
        RenderFrame();
        Device.Present();
        int bald = FrameStatistics.drawCalls;
        cat.tag = "Fur";
        RenderFrame();
        Device.Present();
        Assert.Equal(bald + shells, FrameStatistics.drawCalls);

        // Fur shells are culled together with their object.
        camera.cullingMask = ~(1 << cat.layer);
        RenderFrame();
        Device.Present();
        int empty = FrameStatistics.drawCalls;
        cat.SetActive(false);
        RenderFrame();
        Device.Present();
        Assert.Equal(empty, FrameStatistics.drawCalls);
    }

    /// <summary>The dissolve material covers the scene, except for the layers in the ignore mask.</summary>
    [Fact]
    public void ADissolveCoversTheScene()
    {
        SceneObject square = AddSquare(Color.red);
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        var dissolve = new DRenderFeatureDissolve();
        config.m_RendererFeatures.Add(dissolve);
        Assert.Equal(1f, Middle.r);
        dissolve.dissolveMaterial = new(Shader.Find("PostEffects/CutinVeil")!);
        dissolve.dissolveMaterial.SetVector("_fadeColor", new(0f, 0f, 1f, 1f));
        Color covered = Middle;
        Assert.True(covered.b > 0.9f && covered.r < 0.1f, covered.ToString());
        feature.m_IgnoreLayer = 1 << square.layer;
        Assert.Equal(1f, Middle.r);
    }

    /// <summary>Coarser meshes are used beyond a distance, if the configuration sets one.</summary>
    [Fact]
    public void CoarseMeshesStandInFromAfar()
    {
        SceneObject square = AddSquare(Color.red, 3f);
        var fine = new Mesh { vertices = Shapes.Box.vertices, triangles = Shapes.Box.triangles };
        square.GetComponent<MeshFilter>()!.sharedMesh = fine;
        // The coarser mesh is degenerate and therefore invisible, so that the test can distinguish the two.
        fine.coarser = new() { vertices = [default, default, default], triangles = [0, 1, 2] };
        config.m_CoarseDistance = 10f;
        Assert.Equal(1f, Middle.r);
        square.transform.position = new(0f, 0f, 15f);
        Assert.Equal(0f, Middle.r);
        fine.coarserFrom = 2f;
        Assert.Equal(1f, Middle.r);
        fine.coarserFrom = 1f;
        config.m_CoarseDistance = 0f;
        Assert.Equal(1f, Middle.r);
    }
}
