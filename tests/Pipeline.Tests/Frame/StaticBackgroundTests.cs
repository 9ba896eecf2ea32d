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
    const int Blurred = 7;

    readonly NimbraAdditionalCameraData camera;
    readonly SceneObject square;

    public StaticBackgroundTests()
    {
        Camera main = AddCamera(default, Vector3.forward);
        (main.clearFlags, main.backgroundColor, main.cullingMask) = (CameraClearFlags.SolidColor, Color.black, ~(1 << Blurred));
        main.sceneObject.tag = "MainCamera";
        camera = main.sceneObject.AddComponent<NimbraAdditionalCameraData>();
        camera.useStaticBackground = true;
        square = AddBox(new(0f, 0f, 5f), new(2f, 2f, 0.1f), Color.white);
        square.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Unlit")!) { color = Color.red };
    }

    static Color Middle
    {
        get
        {
            RenderFrame();
            return PixelOf(Device.Screen, Width / 2, Height / 2);
        }
    }

    static Color BesideTheSquare => PixelOf(Device.Screen, Width / 2 + 36, Height / 2);

    static void AddUI() =>
        new SceneObject("UICamera") { tag = "UICamera" }
            .AddComponent<Camera>()
            .cullingMask = 1 << Blurred;

    /// <param name="scale">The render scale. An image with a smaller scale is enlarged at the end of the frame.</param>
    [Theory]
    [InlineData(1f)]
    [InlineData(0.5f)]
    public void ItIsShownAsLongAsItIsWanted(float scale)
    {
        config.m_RenderScale = scale;
        Assert.Equal(1f, Middle.r);
        square.SetActive(false);
        // Without a UI camera, the stored background is not shown.
        Assert.Equal(0f, Middle.r);

        square.SetActive(true);
        AddUI();
        Assert.Equal(1f, Middle.r);
        square.SetActive(false);
        Assert.Equal(1f, Middle.r);
        // The stored background does not hide a video overlay.
        camera.camera!.overlay = Texture2D.whiteTexture;
        Assert.Equal(1f, Middle.g);
        camera.camera.overlay = null;
        camera.useStaticBackground = false;
        Assert.Equal(0f, Middle.r);
    }

    /// <summary>Other cameras continue to render, in front of the stored background and behind the UI.</summary>
    [Fact]
    public void OtherCamerasGoOnOverIt()
    {
        const int Near = 5;
        AddUI();
        camera.camera!.cullingMask &= ~(1 << Near);
        SceneObject sign = AddBox(new(0f, 0f, 3f), new(0.5f, 0.5f, 0.1f), Color.white);
        sign.layer = Near;
        sign.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Unlit")!) { color = Color.green };
        Camera other = AddCamera(default, Vector3.forward);
        (other.clearFlags, other.cullingMask, other.depth) = (CameraClearFlags.Depth, 1 << Near, 1f);
        Assert.Equal(1f, Middle.g, 0.01f);
        square.SetActive(false);
        foreach (bool isOn in new[] { true, false, true })
        {
            other.enabled = isOn;
            Color seen = Middle;
            Assert.Equal(isOn ? (0f, 1f) : (1f, 0f), (MathF.Round(seen.r), MathF.Round(seen.g)));
        }
    }

    /// <summary>
    /// The stored background is discarded if the configuration changes, if the camera has rendered without it in the meantime, or
    /// if the camera was moved to another scene.
    /// </summary>
    [Theory]
    [InlineData("configuration")]
    [InlineData("place")]
    [InlineData("scene")]
    public void ItIsNotShownElsewhere(string another)
    {
        asset.m_RendererConfigArray.Add(CopyOf("pipeline/Default.json"));
        AddUI();
        Assert.Equal(1f, Middle.r, 0.01f);
        square.SetActive(false);
        if (another == "configuration")
            camera.renderConfigIndex = 1;
        else if (another == "scene")
        {
            Engine.Object.DontDestroyOnLoad(camera.sceneObject);
            Engine.Object.DontDestroyOnLoad(SceneObject.Find("UICamera")!);
            SceneManager.UnloadSceneAsync(SceneManager.activeScene);
        }
        else
        {
            camera.renderPostProcessing = camera.useStaticBackground = false;
            RenderFrame();
            camera.useStaticBackground = true;
        }
        Assert.Equal(0f, Middle.r);
    }

    /// <summary>Upscaling works without a UI camera, with a UI camera, and with a changed scale.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void ItCanBeAnEnlargedOne(bool alongEdges)
    {
        RenderFeatureFSR enlarging = config.m_RendererFeatures.OfType<RenderFeatureFSR>().Single();
        enlarging.Enable = alongEdges;
        config.m_RendererFeatures.Add(new RenderFeatureUpSampleBuffer { m_Mat = Resources.Load<Material>("pipeline/Blit.json") });
        foreach (float scale in new[] { 1f, 1f, 1f, 1.7f })
        {
            if (alongEdges)
                enlarging.Scale = scale;
            else
                config.m_RenderUIScale = 1.5f * scale;
            Color seen = Middle;
            Assert.True(seen.r > 0.9f && seen.g < 0.1f, $"{seen}");
            if (SceneObject.Find("UICamera") is null)
                AddUI();
        }
    }

    /// <summary>
    /// The effects apply whichever comes last. When an effect starts, becomes stronger or ends, the background is rendered again.
    /// </summary>
    [Theory]
    [InlineData(1f, false)]
    [InlineData(0.5f, false)]
    [InlineData(0.5f, true)]
    public void ItHasAllEffects(float scale, bool isEnlargedAfterThem)
    {
        AddUI();
        config.m_RenderScale = scale;
        config.m_RendererFeatures.OfType<RenderFeatureFSR>().Single().Enable = isEnlargedAfterThem;
        Volume volume = new SceneObject("Look").AddComponent<Volume>();
        VolumeProfile look = volume.profile;
        Assert.Equal(1f, Middle.r, 0.01f);
        foreach (
            Action<bool> set in (Action<bool>[])
                [
                    on => look.Add<DualKawaseBlur>().Enable.Override(on),
                    on => look.Add<GaussianBlur>().EnableParameter.Override(on),
                    on => look.Add<RadialBlur>().BlurRadius.Override(on ? 0.2f : 0f),
                ]
        )
        {
            volume.weight = 0.01f;
            set(true);
            RenderFrame();
            volume.weight = 1f;
            Assert.InRange(Middle.r, 0.7f, 1f);
            Assert.InRange(BesideTheSquare.r, 0.1f, 0.9f);
            square.SetActive(false);
            Assert.InRange(Middle.r, 0.7f, 1f);
            square.SetActive(true);
            set(false);
            Assert.Equal(1f, Middle.r, 0.01f);
            Assert.Equal(0f, BesideTheSquare.r);
        }
    }

    /// <summary>Scripts can enable and disable the blur of UI layers together with the background.</summary>
    [Fact]
    public void TheUIIsSeenWhetherItIsBlurredOrNot()
    {
        AddUI();
        Canvas screen = new SceneObject("Canvas") { layer = Blurred }.AddComponent<Canvas>();
        screen.renderMode = CanvasMode.Camera;
        Image sheet = new SceneObject("Sheet") { layer = Blurred }.AddComponent<Image>();
        sheet.rectTransform.SetParent(screen.transform, worldPositionStays: false);
        (sheet.rectTransform.sizeDelta, sheet.color) = (new(4000f, 4000f), new(0f, 1f, 0f, 0.5f));
        RenderFeatureDrawUIObject feature = config.m_RendererFeatures.OfType<RenderFeatureDrawUIObject>().Single();
        feature.m_layerMaskForBlur = 1 << Blurred;
        Color before = Middle;
        Assert.InRange(before.g, 0.1f, 0.9f);
        foreach (bool isBlurred in new[] { false, true, true, false, false })
        {
            feature.m_UseBlurUI = isBlurred;
            Assert.Equal(before.g, Middle.g, 0.02f);
        }
    }
}
