using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.Cutins;

/// <summary>Tests the cut-in effect, which darkens the scene except for characters on its layer.</summary>
public class CutinTests : EffectTest
{
    readonly SceneObject character;

    public CutinTests()
    {
        camera.backgroundColor = Color.white;
        character = AddUnlitBox(new(0f, 0f, 5f), Vector3.one, Color.green);
    }

    public override void Dispose()
    {
        CutinAsset.LerpFadeAlpha(0f, 0f, 0f);
        (CutinAsset.enable, CutinAsset.isAlphaClip, CutinAsset.outlineScale) = (true, false, 0f);
        base.Dispose();
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void CharactersAreVisibleInFrontOfVeil(bool isAlphaClip)
    {
        RenderFrame();
        Assert.DoesNotContain("CutinEffect", passes.Names);
        character.layer = LayerMask.NameToLayer("Cutin");
        CutinAsset.LerpFadeAlpha(0f, 1f, -1f);
        CutinAsset.outlineColor = Color.red;
        CutinAsset.outlineIntensity = 1f;
        CutinAsset.outlineScale = 40f;
        CutinAsset.isAlphaClip = isAlphaClip;
        if (isAlphaClip)
            character.GetComponent<Renderer>()!.sharedMaterial = new(Shader.Find("Objects/Lit")!);
        RenderFrame();
        Assert.Equal(0f, ScreenColor(5, 5).r);
        Assert.Equal(0f, ScreenColor().r, 0.3f);
        // Checks a pixel just outside the box.
        int outlineX = Width / 2 + (int)(0.5f / 4.5f / MathF.Tan(camera.fieldOfView * Mathf.Deg2Rad / 2f) * Height / 2f) + 6;
        Assert.Equal(1f, ScreenColor(outlineX).r, 0.05f);
        CutinAsset.enable = false;
        RenderFrame();
        Assert.Equal(1f, ScreenColor(5, 5).r);
    }

    [Fact]
    public void CharactersKeepTheirFog()
    {
        GlobalWeather weather = profile.Add<GlobalWeather>();
        weather.m_IsActive.value = true;
        weather.m_FogDepthStart.value = 1f;
        weather.m_FogDepthRange.value = 10f;
        RenderFrame();
        Color initialColor = ScreenColor();
        character.layer = LayerMask.NameToLayer("Cutin");
        RenderFrame();
        Assert.Contains("CutinEffect", passes.Names);
        Assert.InRange(initialColor.r, 0.1f, 0.9f);
        Assert.Equal(initialColor.r, ScreenColor().r, 0.02f);
    }

    /// <summary>A second camera that draws on the same image must not darken it again.</summary>
    [Fact]
    public void VeilIsAppliedOnceForSeveralCameras()
    {
        Camera second = AddCamera(default, Vector3.forward);
        second.clearFlags = CameraClearFlags.Depth;
        second.depth = camera.depth + 1f;
        CutinAsset.LerpFadeAlpha(0f, 0.5f, -1f);
        RenderFrame();
        Assert.Equal(0.5f, ScreenColor(5, 5).r, 0.02f);
    }

    /// <summary>
    /// A portrait that is rendered into a texture stays bright while the scene is dark. If the main camera itself renders into a
    /// texture, its image is darkened.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void VeilAppliesOnlyToMainCamera(bool isMain)
    {
        camera.targetTexture = new(Width, Height, 24, GraphicsFormat.R8G8B8A8_UNorm);
        camera.sceneObject.tag = isMain ? "MainCamera" : "Portrait";
        CutinAsset.LerpFadeAlpha(0f, 1f, -1f);
        RenderFrame();
        Assert.Equal(isMain ? 0f : 1f, PixelOf(camera.targetTexture, 5, 5).r, 0.02f);
    }

    /// <summary>The fade continues while game time is stopped, and finishes even if no character is on the layer.</summary>
    [Fact]
    public void VeilFadesInRealTime()
    {
        CutinAsset.LerpFadeAlpha(0f, 0.6f, -1f);
        Assert.Equal(0.6f, CutinAsset.VeilAlpha);
        CutinAsset.LerpFadeAlpha(1f, 0f, -1f);
        Time.timeScale = 0f;
        try
        {
            Engine.Frame.Run(0.5);
            Assert.Equal(0.3f, CutinAsset.VeilAlpha, 0.001f);
            CameraRendering.RenderFrame();
            Assert.Equal(0.7f, ScreenColor(5, 5).r, 0.02f);
            // The next fade starts with the end value of the current one.
            CutinAsset.LerpFadeAlpha(1f, 1f, -1f);
            Assert.Equal(0f, CutinAsset.VeilAlpha);
        }
        finally
        {
            Time.timeScale = 1f;
        }
    }
}
