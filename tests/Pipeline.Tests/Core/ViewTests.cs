/*
 * Checks the views that the pipeline keeps for cameras: when they are created, which configuration
 * and background they use, and when they and their features end. The tests add cameras that clear
 * one of two small canvases with a color, call RenderFrame, and then read a pixel or look up the
 * view. Nested features count calls or record which persistent textures are new. Many tests depend
 * on the number of frames, since views and textures carry state from one frame to the next.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Core;

public class ViewTests : PipelineTest
{
    readonly RenderTexture first;
    readonly RenderTexture second;

    public ViewTests() => (first, second) = (CreateCanvas(16), CreateCanvas(16));

    /// <summary>
    /// Requires that the asset already has its pipeline, so the tests use it only after a frame was
    /// rendered.
    /// </summary>
    NimbraRenderPipeline Pipeline => asset.Pipeline!;

    /// <summary>Adds a camera that only clears its target with a color.</summary>
    static Camera AddCamera(RenderTexture target, Color color)
    {
        Camera camera = AddCamera(default, Vector3.forward);
        camera.targetTexture = target;
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = color;
        return camera;
    }

    /// <summary>
    /// Returns null if the camera has no view. The lookup uses only the instance ID, so it also
    /// works for a destroyed camera.
    /// </summary>
    NimbraRenderView? ViewOf(Camera camera) => Pipeline.GetRenderView(camera.GetInstanceID());

    /// <summary>Adds a second configuration with a feature that records its calls.</summary>
    CountingFeature AddConfiguration()
    {
        var feature = new CountingFeature();
        // Copies the feature list, so the shared configuration does not get the new feature. The
        // copy is appended to the array, where the tests select it with index 1.
        var configuration = new NBRPRenderConfig { name = "Other", m_RendererFeatures = [.. config.m_RendererFeatures, feature] };
        asset.m_RendererConfigArray.Add(configuration);
        return feature;
    }

    [Fact]
    public void CameraErrorIsLoggedOnceAndOthersRender()
    {
        Camera broken = AddCamera(first, Color.red);
        // No configuration has index 7, so this camera fails in each of the three frames, while
        // the other one must still render.
        broken.sceneObject.AddComponent<NimbraAdditionalCameraData>().renderConfigIndex = 7;
        AddCamera(second, Color.green);
        for (int i = 0; i < 3; i++)
            RenderFrame();
        Assert.Equal(Color.green, PixelOf(second, 8, 8));
        Assert.Contains("RenderConfig is Null", TakeProblem());

        // Unlike 7, an index of -1 is accepted, and the camera gets a view after its earlier
        // failures.
        broken.GetComponent<NimbraAdditionalCameraData>()!.renderConfigIndex = -1;
        RenderFrame();
        Assert.NotNull(ViewOf(broken));
    }

    [Fact]
    public void AdditionalDataOverridesBackgroundColor()
    {
        Camera camera = AddCamera(first, Color.red);
        RenderFrame();
        Assert.Equal(Color.red, PixelOf(first, 8, 8));
        // Adding the component alone changes nothing: the camera's own color stays until the
        // background type is SolidColor.
        var cameraData = camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        RenderFrame();
        Assert.Equal(Color.red, PixelOf(first, 8, 8));
        (cameraData.backgroundType, cameraData.backgroundColor) = (BackgroundType.SolidColor, Color.green);
        RenderFrame();
        Assert.Equal(Color.green, PixelOf(first, 8, 8));
    }

    [Fact]
    public void ObjectsDestroyedInFrameAreNotRendered()
    {
        Camera camera = AddCamera(first, Color.red);
        AddBox(Vector3.forward * 3f, Vector3.one, Color.white);
        // Without ambient light only the sun could brighten the box. A black center thus shows
        // that the box was drawn but the destroyed sun was not used.
        SceneLighting.ambientProbe = default;
        Light sun = AddSun(0f, 0f);
        Engine.Object.Destroy(sun);
        CameraRendering.RenderFrame();
        Assert.Equal(Color.black, PixelOf(first, 8, 8));
        Engine.Object.Destroy(camera);
        // If the destroyed camera still rendered, the canvas would turn blue. The corner pixel
        // lies outside the box and keeps the red of the previous frame.
        camera.backgroundColor = Color.blue;
        CameraRendering.RenderFrame();
        Assert.Equal(Color.red, PixelOf(first, 1, 1));
    }

    /// <summary>With a solid background color the sky is hidden, regardless of the camera's clear flags.</summary>
    [Theory]
    [InlineData(BackgroundType.Skybox, 0f)]
    [InlineData(BackgroundType.SolidColor, 1f)]
    public void SkyIsVisibleWithoutSolidColor(BackgroundType background, float red)
    {
        // The sky and the camera's own color both have no red, so a red value of 1 can only come
        // from the additional data.
        SceneLighting.skybox = CreateSkybox(Color.blue);
        Camera camera = AddCamera(first, Color.green);
        camera.clearFlags = CameraClearFlags.Skybox;
        var cameraData = camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        (cameraData.backgroundType, cameraData.backgroundColor) = (background, Color.red);
        RenderFrame();
        Assert.Equal(red, PixelOf(first, 8, 8).r);
    }

    [Fact]
    public void ReplacedConfigurationAppliesToNextFrame()
    {
        Camera cameraWithData = AddCamera(first, Color.red);
        cameraWithData.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        AddCamera(second, Color.red);
        // Creates the views with the old configurations, so the next frame has to notice the
        // replacement.
        RenderFrame();
        var (listedFeature, defaultFeature) = (new CountingFeature(), new CountingFeature());
        asset.m_RendererConfigArray = [new() { m_RendererFeatures = [.. config.m_RendererFeatures, listedFeature] }];
        asset.m_DefaultConfig = new() { m_RendererFeatures = [.. config.m_RendererFeatures, defaultFeature] };
        RenderFrame();
        // The camera with additional data uses the listed configuration and the one without it
        // uses the default. Each feature must therefore be called once, in the first frame after
        // the change.
        Assert.Equal((1, 1), (listedFeature.Frames, defaultFeature.Frames));
    }

    [Fact]
    public void ConfigurationWithoutDepthFormatRenders()
    {
        config.m_DepthFormat = DepthBits.None;
        AddCamera(first, Color.red);
        RenderFrame();
        Assert.Equal(Color.red, PixelOf(first, 8, 8));
    }

    [Fact]
    public void DepthOnlyTargetIsRejected()
    {
        // The target has 24 depth bits but no color format. Its name is set because the message
        // contains it.
        AddCamera(new(16, 16, 24, GraphicsFormat.None) { name = "Depth" }, Color.red);
        RenderFrame();
        Assert.Contains("\"Depth\" has only a depth buffer", TakeProblem());
    }

    [Fact]
    public void CameraCanChangeInBeginRenderingCallback()
    {
        Camera camera = AddCamera(first, Color.red);
        var cameraData = camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        // The event is static, so the handler must be removed again or it would alter cameras in
        // later tests.
        PipelineBase.BeginCameraRendering += Change;
        RenderFrame();
        PipelineBase.BeginCameraRendering -= Change;
        Assert.Equal(Color.red, PixelOf(second, 8, 8));
        Assert.NotEqual(Color.red, PixelOf(first, 8, 8));

        void Change(RenderContext context, Camera renderedCamera)
        {
            // Both changes come after the frame has begun but before this camera is rendered. The
            // image must go to the new target, and the old one must not turn red.
            renderedCamera.targetTexture = second;
            cameraData.enabled = false;
        }
    }

    [Fact]
    public void DisabledCameraKeepsViewFor300Frames()
    {
        Camera disabledCamera = AddCamera(first, Color.red);
        Camera activeCamera = AddCamera(second, Color.green);
        RenderFrame();
        NimbraRenderView view = ViewOf(disabledCamera)!;
        disabledCamera.enabled = false;
        // The view survives exactly 300 frames without its camera and is gone after the next one.
        // The second camera renders all the time and keeps its view.
        for (int i = 0; i < 300; i++)
            RenderFrame();
        Assert.Same(view, ViewOf(disabledCamera));
        RenderFrame();
        Assert.Null(ViewOf(disabledCamera));
        Assert.NotNull(ViewOf(activeCamera));

        // The view of a destroyed camera is never needed again.
        Engine.Object.Destroy(activeCamera);
        // Gives the following frames a camera to render. For the destroyed camera two frames are
        // enough, without the long wait for a disabled one.
        disabledCamera.enabled = true;
        RenderFrame();
        RenderFrame();
        Assert.Null(ViewOf(activeCamera));
    }

    [Fact]
    public void DestroyedObjectsAreFreedWithoutCamera()
    {
        Camera camera = AddCamera(first, Color.red);
        SceneObject box = AddBox(default, Vector3.one, Color.white);
        RenderFrame();
        // No camera is left for the next frame, yet it must still remove the view and the box's
        // entry in the renderer table.
        Engine.Object.DestroyImmediate(camera.sceneObject);
        Engine.Object.DestroyImmediate(box);
        RenderFrame();
        Assert.Null(ViewOf(camera));
        Assert.Equal(0, RendererTable.Count);
    }

    [Fact]
    public void ReenabledCameraKeepsTablesButNotHistory()
    {
        // "History" is created without a content hash and "Table" with a constant one. The history
        // must be renewed when the view jumps or pauses, while the table stays valid as long as
        // its hash does.
        var feature = new PersistentTextureFeature();
        config.m_RendererFeatures.Add(feature);
        Camera camera = AddCamera(first, Color.red);
        RenderFrame();
        Assert.Equal((true, true), (feature.IsNewHistory, feature.IsNewTable));
        RenderFrame();
        Assert.Equal((false, false), (feature.IsNewHistory, feature.IsNewTable));
        // A small rotation keeps the history, but a large one does not.
        camera.transform.rotation *= Quaternion.Euler(0f, 10f, 0f);
        RenderFrame();
        Assert.Equal((false, false), (feature.IsNewHistory, feature.IsNewTable));
        // The rotation is relative to the previous frame: 120 degrees in one step makes the old
        // image useless, while the 10 degrees before did not.
        camera.transform.rotation *= Quaternion.Euler(0f, 120f, 0f);
        RenderFrame();
        Assert.Equal((true, false), (feature.IsNewHistory, feature.IsNewTable));
        camera.enabled = false;
        // One frame without the camera is enough to make its history outdated.
        RenderFrame();
        camera.enabled = true;
        RenderFrame();
        Assert.Equal((true, false), (feature.IsNewHistory, feature.IsNewTable));
    }

    [Fact]
    public void FeaturesAreDisposedWithLastView()
    {
        CountingFeature feature = AddConfiguration();
        // Stands before the counting feature, so its exception must not keep the later feature
        // from being disposed.
        asset.m_RendererConfigArray[1]!.m_RendererFeatures.Insert(0, new FailingDisposeFeature());
        Camera[] cameras = new[] { AddCamera(first, Color.red), AddCamera(second, Color.green) };
        foreach (Camera camera in cameras)
            camera.sceneObject.AddComponent<NimbraAdditionalCameraData>().renderConfigIndex = 1;
        RenderFrame();
        // Two views share the configuration, so one frame counts twice.
        Assert.Equal((2, 0), (feature.Frames, feature.Disposals));
        // One view leaves the configuration, but the other still uses it, so nothing may be
        // disposed yet.
        cameras[0].GetComponent<NimbraAdditionalCameraData>()!.renderConfigIndex = 0;
        RenderFrame();
        Assert.Equal((3, 0), (feature.Frames, feature.Disposals));
        // Destroying the component also ends the view.
        Engine.Object.DestroyImmediate(cameras[1].GetComponent<NimbraAdditionalCameraData>());
        // The disposal happens at once, without another frame.
        Assert.Equal((3, 1), (feature.Frames, feature.Disposals));
        Assert.Contains("stays", TakeProblem());
    }

    [Fact]
    public void FeatureCanReplaceFinalBlit()
    {
        CountingFeature feature = AddConfiguration();
        AddCamera(first, Color.red).sceneObject.AddComponent<NimbraAdditionalCameraData>().renderConfigIndex = 1;
        RenderFrame();
        Assert.True(feature.SawFinalBlit);
        // WritesBackBuffer now returns true, so the graph must leave out its own final blit.
        feature.IsLast = true;
        RenderFrame();
        Assert.False(feature.SawFinalBlit);
    }

    [Fact]
    public void UICameraHasNoView()
    {
        Camera ui = AddCamera(first, Color.red);
        // The tag alone excludes the camera from getting a view.
        ui.tag = "UICamera";
        RenderFrame();
        Assert.Null(ViewOf(ui));
    }

    [Fact]
    public void CamerasAreSortedByDepthThenOrder()
    {
        // The two cameras at 1.2 must keep their order, so the sort has to be stable. 1.9 and 1.2
        // differ by less than 1, so a difference cut to an integer would wrongly treat them as
        // equal. Infinity must come last.
        float[] depths = [1.9f, 1.2f, float.PositiveInfinity, 1.2f, -1f];
        List<Camera> cameras = [.. depths.Select(depth => AddCamera(first, Color.red))];
        for (int i = 0; i < depths.Length; i++)
            cameras[i].depth = depths[i];
        List<Camera> sorted = [.. cameras];
        NimbraRenderPipeline.SortCameras(sorted);
        Assert.Equal([4, 1, 3, 0, 2], sorted.Select(camera => cameras.IndexOf(camera)));
    }

    sealed class CountingFeature : INBRPRenderFeature
    {
        public int Frames;
        public int Disposals;
        public bool IsLast;
        public bool SawFinalBlit;

        public override bool WritesBackBuffer => IsLast;

        /// <summary>
        /// Called once for each view in a frame, so Frames counts views times frames.
        /// </summary>
        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) => Frames++;

        /// <summary>
        /// Looks for the final blit here and not in AddRenderPasses, when passes are still being
        /// added.
        /// </summary>
        public override void PrepareFrame(PassSetUpContext ctx) =>
            SawFinalBlit = ctx.graph.HasRenderPass(RenderPassNameConst.FinalBlitPass);

        public override void Dispose() => Disposals++;
    }

    sealed class PersistentTextureFeature : INBRPRenderFeature
    {
        public bool IsNewHistory;
        public bool IsNewTable;

        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
            graph.AddRenderPass<DummyData>("Remember", InjectPoint.RenderPrepare, SetUp, static (_, ref _) => { });

        /// <summary>
        /// Both textures use the same description, so they differ only in the content hash. The
        /// flags are those of the latest set-up and keep their values in frames without one.
        /// </summary>
        void SetUp(PassSetUpContext ctx, ref DummyData data)
        {
            TextureDesc desc = ctx.graph.GetDescription();
            ctx.pass.OutputTexture(ctx.graph.CreatePersistentTexture("History", desc, out IsNewHistory));
            ctx.pass.OutputTexture(ctx.graph.CreatePersistentTexture("Table", desc, out IsNewTable, contentHash: 1));
        }
    }

    sealed class FailingDisposeFeature : INBRPRenderFeature
    {
        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) { }

        /// <summary>
        /// The message must reach the log, where the test looks for it.
        /// </summary>
        public override void Dispose() => throw new InvalidOperationException("stays");
    }
}
