using Engine;
using Engine.Rendering;
using Engine.UI;
using NimbraRenderer;

namespace PipelineTests.Frame;

/// <summary>
/// Tests the static background: while the main camera does not move, its image can be stored and shown behind the UI.
/// </summary>
public class StaticBackgroundTests : PipelineTest
{
    const int BlurredLayer = 7;

    readonly NimbraAdditionalCameraData cameraData;
    readonly SceneObject square;

    public StaticBackgroundTests()
    {
        Camera main = AddCamera(default, Vector3.forward);
        (main.clearFlags, main.backgroundColor, main.cullingMask) = (
            CameraClearFlags.SolidColor,
            Color.black,
            ~(1 << BlurredLayer)
        );
        main.sceneObject.tag = "MainCamera";
        cameraData = main.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        cameraData.useStaticBackground = true;
        square = AddBox(new(0f, 0f, 5f), new(2f, 2f, 0.1f), Color.white);
        square.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Unlit")!) { color = Color.red };
    }

    static Color CenterColor
    {
        get
        {
            RenderFrame();
            return PixelOf(Device.Screen, Width / 2, Height / 2);
        }
    }

    static Color ColorNextToSquare => PixelOf(Device.Screen, Width / 2 + 36, Height / 2);

    static void AddUI() =>
        new SceneObject("UICamera") { tag = "UICamera" }
            .AddComponent<Camera>()
            .cullingMask = 1 << BlurredLayer;

    /// <param name="scale">The render scale. An image with a smaller scale is enlarged at the end of the frame.</param>
    [Theory]
    [InlineData(1f)]
    [InlineData(0.5f)]
    public void StoredBackgroundIsShownWhileEnabled(float scale)
    {
        config.m_RenderScale = scale;
        Assert.Equal(1f, CenterColor.r);
        square.SetActive(false);
        // Without a UI camera, the stored background is not shown.
        Assert.Equal(0f, CenterColor.r);

        square.SetActive(true);
        AddUI();
        Assert.Equal(1f, CenterColor.r);
        square.SetActive(false);
        Assert.Equal(1f, CenterColor.r);
        // The stored background does not hide a video overlay.
        cameraData.camera!.overlay = Texture2D.whiteTexture;
        Assert.Equal(1f, CenterColor.g);
        cameraData.camera.overlay = null;
        cameraData.useStaticBackground = false;
        Assert.Equal(0f, CenterColor.r);
    }

    /// <summary>Other cameras continue to render, in front of the stored background and behind the UI.</summary>
    [Fact]
    public void OtherCamerasRenderOverBackground()
    {
        const int NearLayer = 5;
        AddUI();
        cameraData.camera!.cullingMask &= ~(1 << NearLayer);
        SceneObject greenBox = AddBox(new(0f, 0f, 3f), new(0.5f, 0.5f, 0.1f), Color.white);
        greenBox.layer = NearLayer;
        greenBox.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Unlit")!) { color = Color.green };
        Camera other = AddCamera(default, Vector3.forward);
        (other.clearFlags, other.cullingMask, other.depth) = (CameraClearFlags.Depth, 1 << NearLayer, 1f);
        Assert.Equal(1f, CenterColor.g, 0.01f);
        square.SetActive(false);
        foreach (bool isEnabled in new[] { true, false, true })
        {
            other.enabled = isEnabled;
            Color pixel = CenterColor;
            Assert.Equal(isEnabled ? (0f, 1f) : (1f, 0f), (MathF.Round(pixel.r), MathF.Round(pixel.g)));
        }
    }

    /// <summary>
    /// The stored background is discarded if the configuration changes, if the camera has rendered without it in the meantime, or
    /// if the camera was moved to another scene.
    /// </summary>
    [Theory]
    [InlineData("configuration")]
    [InlineData("interruption")]
    [InlineData("scene")]
    public void BackgroundIsDiscardedAfterChange(string change)
    {
        asset.m_RendererConfigArray.Add(CopyConfiguration("pipeline/Default.json"));
        AddUI();
        Assert.Equal(1f, CenterColor.r, 0.01f);
        square.SetActive(false);
        if (change == "configuration")
            cameraData.renderConfigIndex = 1;
        else if (change == "scene")
        {
            Engine.Object.DontDestroyOnLoad(cameraData.sceneObject);
            Engine.Object.DontDestroyOnLoad(SceneObject.Find("UICamera")!);
            SceneManager.UnloadSceneAsync(SceneManager.activeScene);
        }
        else
        {
            cameraData.renderPostProcessing = cameraData.useStaticBackground = false;
            RenderFrame();
            cameraData.useStaticBackground = true;
        }
        Assert.Equal(0f, CenterColor.r);
    }

    /// <summary>Upscaling works without a UI camera, with a UI camera, and with a changed scale.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void UpscaledBackgroundIsShown(bool usesEdgeUpscaling)
    {
        RenderFeatureFSR upscaling = config.m_RendererFeatures.OfType<RenderFeatureFSR>().Single();
        upscaling.Enable = usesEdgeUpscaling;
        config.m_RendererFeatures.Add(new RenderFeatureUpSampleBuffer { m_Mat = Resources.Load<Material>("pipeline/Blit.json") });
        foreach (float scale in new[] { 1f, 1f, 1f, 1.7f })
        {
            if (usesEdgeUpscaling)
                upscaling.Scale = scale;
            else
                config.m_RenderUIScale = 1.5f * scale;
            Color pixel = CenterColor;
            Assert.True(pixel.r > 0.9f && pixel.g < 0.1f, $"{pixel}");
            if (SceneObject.Find("UICamera") is null)
                AddUI();
        }
    }

    /// <summary>
    /// Each effect must be visible, whether it is the last effect or not. The background is rendered again when an effect
    /// starts, becomes stronger or ends.
    /// </summary>
    [Theory]
    [InlineData(1f, false)]
    [InlineData(0.5f, false)]
    [InlineData(0.5f, true)]
    public void BackgroundIncludesPostEffects(float scale, bool isUpscaledAfterEffects)
    {
        AddUI();
        config.m_RenderScale = scale;
        config.m_RendererFeatures.OfType<RenderFeatureFSR>().Single().Enable = isUpscaledAfterEffects;
        Volume volume = new SceneObject("Volume").AddComponent<Volume>();
        VolumeProfile profile = volume.profile;
        Assert.Equal(1f, CenterColor.r, 0.01f);
        foreach (
            Action<bool> setEffect in (Action<bool>[])
                [
                    isEnabled => profile.Add<DualKawaseBlur>().Enable.Override(isEnabled),
                    isEnabled => profile.Add<GaussianBlur>().EnableParameter.Override(isEnabled),
                    isEnabled => profile.Add<RadialBlur>().BlurRadius.Override(isEnabled ? 0.2f : 0f),
                ]
        )
        {
            volume.weight = 0.01f;
            setEffect(true);
            RenderFrame();
            volume.weight = 1f;
            Assert.InRange(CenterColor.r, 0.7f, 1f);
            Assert.InRange(ColorNextToSquare.r, 0.1f, 0.9f);
            square.SetActive(false);
            Assert.InRange(CenterColor.r, 0.7f, 1f);
            square.SetActive(true);
            setEffect(false);
            Assert.Equal(1f, CenterColor.r, 0.01f);
            Assert.Equal(0f, ColorNextToSquare.r);
        }
    }

    /// <summary>Scripts can enable and disable the blur of UI layers together with the background.</summary>
    [Fact]
    public void UIIsVisibleWithAndWithoutBlur()
    {
        AddUI();
        Canvas uiCanvas = new SceneObject("Canvas") { layer = BlurredLayer }.AddComponent<Canvas>();
        uiCanvas.renderMode = CanvasMode.Camera;
        Image image = new SceneObject("Sheet") { layer = BlurredLayer }.AddComponent<Image>();
        image.rectTransform.SetParent(uiCanvas.transform, worldPositionStays: false);
        (image.rectTransform.sizeDelta, image.color) = (new(4000f, 4000f), new(0f, 1f, 0f, 0.5f));
        RenderFeatureDrawUIObject feature = config.m_RendererFeatures.OfType<RenderFeatureDrawUIObject>().Single();
        feature.m_layerMaskForBlur = 1 << BlurredLayer;
        Color sharpColor = CenterColor;
        Assert.InRange(sharpColor.g, 0.1f, 0.9f);
        foreach (bool isBlurred in new[] { false, true, true, false, false })
        {
            feature.m_UseBlurUI = isBlurred;
            Assert.Equal(sharpColor.g, CenterColor.g, 0.02f);
        }
    }
}
