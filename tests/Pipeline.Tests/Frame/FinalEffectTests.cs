using Engine;
using Engine.Rendering;
using EngineTests.Rendering;
using NimbraRenderer;

namespace PipelineTests.Frame;

/// <summary>Tests the final effects of the pipeline, and the points at which features can draw into the finished image.</summary>
public class FinalEffectTests : PipelineTest
{
    static readonly (int x, int y) center = (Width / 2, Height / 2);

    readonly Camera camera;

    public FinalEffectTests()
    {
        camera = AddCamera(default, Vector3.forward);
        camera.clearFlags = CameraClearFlags.SolidColor;
        camera.backgroundColor = Color.black;
        camera.sceneObject.AddComponent<NimbraAdditionalCameraData>();
    }

    static float CenterBrightness => PixelOf(Device.Screen, center.x, center.y).g;

    /// <summary>
    /// A black sheet close to the camera stays black whatever is behind it. Far away it takes on the color of the haze.
    /// </summary>
    [Theory]
    [InlineData("Objects/Unlit", 3f, 0f, 0.12f)]
    [InlineData("Objects/Unlit", 900f, 0.5f, 1f)]
    [InlineData("Objects/Transparent", 3f, 0f, 0.12f)]
    [InlineData("Objects/Transparent", 900f, 0.5f, 1f)]
    public void HazeDependsOnObjectDistance(string shader, float distance, float minBrightness, float maxBrightness)
    {
        SceneLighting.ambientProbe = SphericalHarmonics.Uniform(Color.white);
        AddVolume<Haze>().density.value = 0.004f;
        AddBox(new(0f, 0f, 950f), new(2000f, 2000f, 1f), Color.white);
        var sheetMaterial = new Material(Shader.Find(shader)!) { color = Color.black };
        sheetMaterial.SetFloat("_Smoothness", 0f);
        AddBox(new(0f, 0f, distance), new(distance, distance, 0.1f), Color.black).GetComponent<Renderer>()!.sharedMaterial =
            sheetMaterial;
        // Disable reflections, which would brighten the sheet.
        SceneLighting.reflectionIntensity = 0f;
        RenderFrame();
        SceneLighting.reflectionIntensity = 1f;
        Assert.InRange(CenterBrightness, minBrightness, maxBrightness);
    }

    /// <summary>A white square of one pixel moves through the image in fractions of a pixel.</summary>
    [Fact]
    public void SmallObjectsKeepBrightnessWhileMoving()
    {
        camera.orthographic = true;
        camera.orthographicSize = Height / 2f;
        SceneObject point = AddBox(default, Vector3.one, Color.white);
        point.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Unlit")!);
        for (int step = 0; step < 8; step++)
        {
            point.transform.position = new(0.5f + step * 0.125f, 0.5f, 5f);
            RenderFrame();
            float brightest = 0f;
            for (int x = -1; x <= 2; x++)
                brightest = MathF.Max(brightest, PixelOf(Device.Screen, center.x + x, center.y).g);
            Assert.Equal(1f, brightest, 0.01f);
        }
    }

    [Fact]
    public void PostEffectsCanBeDisabled()
    {
        AddVolume<ColorAdjustments>().postExposure.value = -1f;
        camera.backgroundColor = Color.white;
        RenderFrame();
        Assert.Equal(188f / 255f, CenterBrightness, 0.005f);
        INBRPRenderFeature finalEffects = config.m_RendererFeatures.Find(feature => feature is DRenderFeatureUberPostEffect)!;
        finalEffects.Enable = false;
        RenderFrame();
        Assert.Equal(1f, CenterBrightness);
        finalEffects.Enable = true;
        config.m_PostEffectEnable = false;
        RenderFrame();
        Assert.Equal(1f, CenterBrightness);
    }

    /// <summary>
    /// The UI is drawn either into the image before the last effects or directly onto the target. Its colors must not change in
    /// either case.
    /// </summary>
    [Theory]
    [InlineData(9001, RTNameConst.PrePassOut)]
    [InlineData((int)InjectPoint.RenderDrawUIObject, RTNameConst.BackBuffer)]
    public void FeaturesCanDrawIntoFinalImage(int injectPoint, string texture)
    {
        AddVolume<Tonemapping>().mode.value = TonemappingMode.ACES;
        camera.backgroundColor = Color.white;
        config.m_RendererFeatures.Add(new SquareFeature { InjectPoint = injectPoint, Texture = texture });
        RenderFrame();
        Assert.Equal(188f / 255f, CenterBrightness, 0.005f);
        Assert.Equal(231f / 255f, PixelOf(Device.Screen, 4, 4).g, 0.005f);
    }

    [Fact]
    public void UICameraIsFoundInEachScene()
    {
        RenderFeatureDrawUIObject feature = config.m_RendererFeatures.OfType<RenderFeatureDrawUIObject>().Single();
        for (int scene = 0; scene < 2; scene++)
        {
            Camera uiCamera = new SceneObject("UICamera").AddComponent<Camera>();
            Assert.Same(uiCamera, feature.uiCamera);
            Engine.Object.DestroyImmediate(uiCamera.sceneObject);
        }
    }

    /// <summary>A feature that draws a gray square into the center.</summary>
    sealed class SquareFeature : INBRPRenderFeature
    {
        readonly Material grayMaterial = new(Shader.Find("Objects/Unlit")!) { color = new Color(0.5f, 0.5f, 0.5f).gamma };

        public int InjectPoint { get; init; }
        public string Texture { get; init; } = "";

        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
            graph.AddRenderPass<DummyData>("Painter", InjectPoint, SetUp, Render);

        void SetUp(PassSetUpContext ctx, ref DummyData data) =>
            ctx.pass.OutputTextureAsColor(Texture, LoadStoreActionType.LoadLoad, LoadStoreActionType.StoreStore);

        void Render(PassRenderContext ctx, ref DummyData data)
        {
            ctx.cmd.SetViewProjection(Matrix4x4.identity, Matrix4x4.identity);
            ctx.cmd.DrawMesh(Shapes.Quad, Matrix4x4.Scale(Vector3.one * 0.5f), grayMaterial, 0, 0);
        }
    }
}
