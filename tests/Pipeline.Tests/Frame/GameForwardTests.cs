/*
 * Changes a setting of the configuration, the camera or an object and reads the effect from the
 * center pixel, or from the number of draw calls in the case of fur. The constructor places a
 * camera at the origin with a black background and looks up the draw feature in the test's
 * configuration. AddSquare puts an unlit box on the camera's axis, so the center shows the box's
 * color, or black if the box is missing. CenterColor renders a frame whenever it is read, so
 * settings must be changed before that.
 */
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
        // Single throws if the configuration contains no such feature or more than one.
        feature = config.m_RendererFeatures.OfType<DRenderFeatureFowardDrawObject>().Single();
    }

    /// <summary>
    /// Two reads give pixels of two different frames. Store the value if several channels of one
    /// frame are to be checked.
    /// </summary>
    static Color CenterColor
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
        // The unlit material replaces the one from AddBox, so that the pixel equals the color
        // exactly without any light in the scene.
        square.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Unlit")!) { color = color };
        return square;
    }

    [Fact]
    public void OpaqueLayerMaskSelectsObjects()
    {
        SceneObject square = AddSquare(Color.red);
        Assert.Equal(1f, CenterColor.r);
        // ~1 clears only bit 0, the layer of the new square. Moving the square to layer 2 makes it
        // visible again.
        config.m_OpaqueLayerMask = ~1;
        Assert.Equal(0f, CenterColor.r);
        square.layer = 2;
        Assert.Equal(1f, CenterColor.r);
        square.layer = LayerMask.NameToLayer("Distortion");
        // The mask from the default configuration is restored, because it is the one that must
        // leave out the Distortion layer. The mask ~1 would still include it.
        config.m_OpaqueLayerMask = Resources.Load<NBRPRenderConfig>("pipeline/Default.json")!.m_OpaqueLayerMask;
        Assert.Equal(0f, CenterColor.r);
    }

    [Fact]
    public void CulledLayerDoesNotHideObjectsBehind()
    {
        const int HiddenLayer = 2;
        config.m_RendererFeatures.Add(new RenderFeatureDepthPrePass { m_LayerMask = LayerMask.All });
        AddSquare(Color.red, 8f);
        // The green square at distance 5 is in front of the red one at 8. If the depth pre-pass
        // still drew the culled green square, its depth would reject the red one and the center
        // would be black.
        AddSquare(Color.green).layer = HiddenLayer;
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>().cullingLayerMask = ~(1 << HiddenLayer);
        Assert.Equal(1f, CenterColor.r);
    }

    [Theory]
    [InlineData("Objects/Unlit")]
    [InlineData("Objects/Transparent")]
    public void CullingLayerMaskHidesObjects(string shader)
    {
        AddSun(0f, 0f);
        var cameraData = camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        AddSquare(Color.red).GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find(shader)!) { color = Color.red };
        // A range is enough here, since the transparent shader need not output the exact material
        // color.
        Assert.InRange(CenterColor.r, 0.5f, 1f);
        cameraData.cullingLayerMask = LayerMask.GetMask("UI");
        Assert.Equal(0f, CenterColor.r);
    }

    /// <summary>
    /// The expected number of additional draws is not the configured count: 4 gives 3 and 1 gives
    /// 0, but 10 gives only 7.
    /// </summary>
    [Theory]
    [InlineData(10, 7)]
    [InlineData(4, 3)]
    [InlineData(1, 0)]
    public void FurIsDrawnAsShells(int count, int shells)
    {
        SceneObject furBox = AddSquare(Color.red);
        furBox.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Fur")!);
        feature.m_FurDrawCount = count;
        RenderFrame();
        Device.Present();
        // The baseline comes from the second frame, so draws that happen only in the first one are
        // not counted. The statistics are read after Present.
        RenderFrame();
        Device.Present();
        int drawsWithoutFur = FrameStatistics.drawCalls;
        furBox.tag = "Fur";
        RenderFrame();
        Device.Present();
        Assert.Equal(drawsWithoutFur + shells, FrameStatistics.drawCalls);

        // Fur shells are culled together with their object.
        camera.cullingMask = ~(1 << furBox.layer);
        RenderFrame();
        Device.Present();
        // Hiding the box by its layer must save as many draws as deactivating it. Shells that were
        // still drawn for the culled box would make this count higher.
        int drawsWithoutBox = FrameStatistics.drawCalls;
        furBox.SetActive(false);
        RenderFrame();
        Device.Present();
        Assert.Equal(drawsWithoutBox, FrameStatistics.drawCalls);
    }

    /// <summary>The dissolve material covers the scene, except for the layers in the ignore mask.</summary>
    [Fact]
    public void DissolveCoversScene()
    {
        SceneObject square = AddSquare(Color.red);
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        var dissolve = new DRenderFeatureDissolve();
        config.m_RendererFeatures.Add(dissolve);
        // Without a material, the dissolve feature must leave the scene as it is.
        Assert.Equal(1f, CenterColor.r);
        dissolve.dissolveMaterial = new(Shader.Find("PostEffects/CutinVeil")!);
        dissolve.dissolveMaterial.SetVector("_fadeColor", new(0f, 0f, 1f, 1f));
        // Stored once, so that both channels come from the same frame.
        Color covered = CenterColor;
        Assert.True(covered.b > 0.9f && covered.r < 0.1f, covered.ToString());
        // The mask belongs to the draw feature, not to the dissolve feature. The square's layer is
        // then visible in spite of the veil.
        feature.m_IgnoreLayer = 1 << square.layer;
        Assert.Equal(1f, CenterColor.r);
    }

    /// <summary>Coarser meshes are used beyond a distance, if the configuration sets one.</summary>
    [Fact]
    public void CoarserMeshIsUsedBeyondDistance()
    {
        SceneObject square = AddSquare(Color.red, 3f);
        // The test uses its own mesh, because the coarser version is attached to the mesh itself
        // and Shapes.Box must not receive one.
        var detailedMesh = new Mesh { vertices = Shapes.Box.vertices, triangles = Shapes.Box.triangles };
        square.GetComponent<MeshFilter>()!.sharedMesh = detailedMesh;
        // The coarser mesh is degenerate and therefore invisible, so that the test can distinguish the two.
        detailedMesh.coarser = new() { vertices = [default, default, default], triangles = [0, 1, 2] };
        config.m_CoarseDistance = 10f;
        Assert.Equal(1f, CenterColor.r);
        square.transform.position = new(0f, 0f, 15f);
        Assert.Equal(0f, CenterColor.r);
        // At distance 15 the limit of 10 is exceeded, but with coarserFrom at 2 the detailed mesh
        // must return, which fits a limit of 2 * 10 = 20.
        detailedMesh.coarserFrom = 2f;
        Assert.Equal(1f, CenterColor.r);
        detailedMesh.coarserFrom = 1f;
        // A distance of 0 turns the coarser meshes off, rather than using them everywhere.
        config.m_CoarseDistance = 0f;
        Assert.Equal(1f, CenterColor.r);
    }
}
