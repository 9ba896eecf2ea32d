using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.PostEffects;

/// <summary>Tests effects that read the image at other positions than the ones they write.</summary>
public class BlurTests : EffectTest
{
    T FindFeature<T>()
        where T : INBRPRenderFeature => (T)config.m_RendererFeatures.Find(static feature => feature is T)!;

    /// <summary>Adds a white wall that covers the left half of the image.</summary>
    void AddHalfWall() => AddUnlitBox(new(-50f, 0f, 20f), new(100f, 100f, 1f), Color.white);

    [Fact]
    public void RadialBlurStretchesAwayFromCenter()
    {
        AddHalfWall();
        RadialBlur blur = profile.Add<RadialBlur>();
        blur.RadialCenterX.Override(0f);
        // A tiny radius at the end of a fade is invisible, so the pass is omitted.
        blur.BlurRadius.Override(0.00005f);
        RenderFrame();
        Assert.DoesNotContain("Radial Blur", passes.Names);
        Assert.Equal(0f, ScreenColor(Width / 2 + 8).g);
        blur.BlurRadius.Override(1f);
        RenderFrame();
        Assert.InRange(ScreenColor(Width / 2 + 8).g, 0.3f, 0.99f);
        blur.BlurRadius.Override(-1f);
        RenderFrame();
        Assert.Equal(0f, ScreenColor(Width / 2 + 8).g);
        Assert.InRange(ScreenColor(Width / 2 - 8).g, 0.05f, 0.99f);
    }

    /// <summary>With a mask, only objects on the mask's layers are blurred.</summary>
    [Fact]
    public void MaskLimitsRadialBlur()
    {
        AddHalfWall();
        SceneObject pane = AddUnlitBox(new(0f, 5f, 10f), new(30f, 10f, 0.1f), Color.clear);
        pane.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Transparent")!) { color = Color.clear };
        pane.layer = LayerMask.NameToLayer("Effects");
        DRenderFeatureRadialBlur feature = FindFeature<DRenderFeatureRadialBlur>();
        feature.m_maskMat = new(Shader.Find("PostEffects/RadialMask")!);
        feature.m_layerMaskForMaskMat = 1 << pane.layer;
        RadialBlur blur = profile.Add<RadialBlur>();
        blur.RadialCenterX.Override(0f);
        blur.BlurRadius.Override(1f);
        RenderFrame();
        Color high = ScreenColor(Width / 2 + 8, Height / 2 + 40);
        Color low = ScreenColor(Width / 2 + 8, Height / 2 - 40);
        Assert.Equal(0f, MathF.Min(high.g, low.g));
        Assert.InRange(MathF.Max(high.g, low.g), 0.3f, 0.99f);

        // An opaque object behind the white wall is blurred where it is visible. Objects in front of it stay sharp.
        SceneObject wall = AddUnlitBox(new(0f, 0f, 30f), new(100f, 100f, 1f), Color.black);
        wall.layer = pane.layer;
        pane.SetActive(false);
        RenderFrame();
        Assert.InRange(ScreenColor(Width / 2 + 8).g, 0.3f, 0.99f);
        AddUnlitBox(new(50f, 0f, 20f), new(100f, 100f, 1f), Color.black);
        RenderFrame();
        Assert.Equal(0f, ScreenColor(Width / 2 + 8).g);
    }

    [Fact]
    public void IrisBlurKeepsCenterSharp()
    {
        AddHalfWall();
        IrisBlur blur = profile.Add<IrisBlur>();
        blur.BlurRadius.Override(4f);
        blur.AreaSize.Override(0f);
        RenderFrame();
        Assert.DoesNotContain("Iris Blur", passes.Names);
        blur.AreaSize.Override(8f);
        RenderFrame();
        Assert.Equal(0f, ScreenColor(Width / 2 + 3).g);
        Assert.InRange(ScreenColor(Width / 2 + 3, 4).g, 0.02f, 0.9f);
    }

    /// <summary>Distorting objects displace the image behind them, but not objects in front of them.</summary>
    [Fact]
    public void DistortionAffectsOnlyObjectsBehind()
    {
        AddHalfWall();
        SceneObject distortingBox = AddUnlitBox(new(0f, 0f, 5f), new(10f, 10f, 0.1f), Color.white);
        distortingBox.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Distorting")!);
        distortingBox.layer = LayerMask.NameToLayer("Distortion");
        var offsetTexture = new Texture2D(1, 1, GraphicsFormat.R8G8B8A8_UNorm, mipChain: false);
        offsetTexture.SetPixels([new(0f, 0.5f, 0f)]);
        Distortion distortion = profile.Add<Distortion>();
        distortion.distortionTexture.Override(offsetTexture);
        RenderFrame();
        Assert.Equal(0f, ScreenColor(Width / 2 + 3).g);
        distortion.indensity.Override(1f);
        RenderFrame();
        Assert.Equal(1f, ScreenColor(Width / 2 + 3).g, 0.02f);
        distortingBox.transform.position = new(0f, 0f, 40f);
        distortingBox.transform.localScale = new(10f, 100f, 0.1f);
        AddUnlitBox(new(5f, 0f, 20f), new(10f, 100f, 1f), Color.black);
        RenderFrame();
        Assert.Equal(0f, ScreenColor(Width / 2 + 3).g);
    }
}
