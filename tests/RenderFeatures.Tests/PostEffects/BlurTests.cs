using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.PostEffects;

/// <summary>Tests effects that read the image at other positions than the ones they write.</summary>
public class BlurTests : EffectTest
{
    T Feature<T>()
        where T : INBRPRenderFeature => (T)config.m_RendererFeatures.Find(static feature => feature is T)!;

    /// <summary>Adds a white wall that covers the left half of the image.</summary>
    void AddHalf() => AddGlow(new(-50f, 0f, 20f), new(100f, 100f, 1f), Color.white);

    [Fact]
    public void ARadialBlurGoesAwayFromItsMiddle()
    {
        AddHalf();
        RadialBlur blur = look.Add<RadialBlur>();
        blur.RadialCenterX.Override(0f);
        // A tiny radius at the end of a fade is invisible, so the pass is omitted.
        blur.BlurRadius.Override(0.00005f);
        RenderFrame();
        Assert.DoesNotContain("Radial Blur", passes.Names);
        Assert.Equal(0f, Seen(Width / 2 + 8).g);
        blur.BlurRadius.Override(1f);
        RenderFrame();
        Assert.InRange(Seen(Width / 2 + 8).g, 0.3f, 0.99f);
        blur.BlurRadius.Override(-1f);
        RenderFrame();
        Assert.Equal(0f, Seen(Width / 2 + 8).g);
        Assert.InRange(Seen(Width / 2 - 8).g, 0.05f, 0.99f);
    }

    /// <summary>With a mask, only objects on the mask's layers are blurred.</summary>
    [Fact]
    public void AMaskKeepsTheRestSharp()
    {
        AddHalf();
        SceneObject pane = AddGlow(new(0f, 5f, 10f), new(30f, 10f, 0.1f), Color.clear);
        pane.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Transparent")!) { color = Color.clear };
        pane.layer = LayerMask.NameToLayer("Effects");
        DRenderFeatureRadialBlur feature = Feature<DRenderFeatureRadialBlur>();
        feature.m_maskMat = new(Shader.Find("PostEffects/RadialMask")!);
        feature.m_layerMaskForMaskMat = 1 << pane.layer;
        RadialBlur blur = look.Add<RadialBlur>();
        blur.RadialCenterX.Override(0f);
        blur.BlurRadius.Override(1f);
        RenderFrame();
        Color high = Seen(Width / 2 + 8, Height / 2 + 40);
        Color low = Seen(Width / 2 + 8, Height / 2 - 40);
        Assert.Equal(0f, MathF.Min(high.g, low.g));
        Assert.InRange(MathF.Max(high.g, low.g), 0.3f, 0.99f);

        // An opaque object behind the white wall is blurred where it is visible. Objects in front of it stay sharp.
        SceneObject wall = AddGlow(new(0f, 0f, 30f), new(100f, 100f, 1f), Color.black);
        wall.layer = pane.layer;
        pane.SetActive(false);
        RenderFrame();
        Assert.InRange(Seen(Width / 2 + 8).g, 0.3f, 0.99f);
        AddGlow(new(50f, 0f, 20f), new(100f, 100f, 1f), Color.black);
        RenderFrame();
        Assert.Equal(0f, Seen(Width / 2 + 8).g);
    }

    [Fact]
    public void AnIrisBlurLeavesTheMiddleSharp()
    {
        AddHalf();
        IrisBlur blur = look.Add<IrisBlur>();
        blur.BlurRadius.Override(4f);
        blur.AreaSize.Override(0f);
        RenderFrame();
        Assert.DoesNotContain("Iris Blur", passes.Names);
        blur.AreaSize.Override(8f);
        RenderFrame();
        Assert.Equal(0f, Seen(Width / 2 + 3).g);
        Assert.InRange(Seen(Width / 2 + 3, 4).g, 0.02f, 0.9f);
    }

    /// <summary>Distorting objects displace the image behind them, but not objects in front of them.</summary>
    [Fact]
    public void HeatBendsWhatIsBehindIt()
    {
        AddHalf();
        SceneObject heat = AddGlow(new(0f, 0f, 5f), new(10f, 10f, 0.1f), Color.white);
        heat.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Distorting")!);
        heat.layer = LayerMask.NameToLayer("Distortion");
        var toTheLeft = new Texture2D(1, 1, GraphicsFormat.R8G8B8A8_UNorm, mipChain: false);
        toTheLeft.SetPixels([new(0f, 0.5f, 0f)]);
        Distortion distortion = look.Add<Distortion>();
        distortion.distortionTexture.Override(toTheLeft);
        RenderFrame();
        Assert.Equal(0f, Seen(Width / 2 + 3).g);
        distortion.indensity.Override(1f);
        RenderFrame();
        Assert.Equal(1f, Seen(Width / 2 + 3).g, 0.02f);
        heat.transform.position = new(0f, 0f, 40f);
        heat.transform.localScale = new(10f, 100f, 0.1f);
        AddGlow(new(5f, 0f, 20f), new(10f, 100f, 1f), Color.black);
        RenderFrame();
        Assert.Equal(0f, Seen(Width / 2 + 3).g);
    }
}
