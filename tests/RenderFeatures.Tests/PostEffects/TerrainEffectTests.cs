/*
 * Measures on the rendered image how effects projected onto the ground change it. The constructor
 * gives each test a camera above a dark slab, and most tests take a baseline with Brightness(),
 * change the volume profile or a setting, and compare a new frame with that baseline. An exact
 * comparison means that the effect must not touch the image at all, while a tolerance allows for
 * rounding in the shader. The fog mask and the debug texture do not come from the profile but from
 * static provider delegates, which have to be cleared after each test.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.PostEffects;

/// <summary>Tests the effects that are projected onto the terrain: the fog of war, cloud shadows, and the debug grid.</summary>
public class TerrainEffectTests : EffectTest
{
    /// <summary>
    /// A uniform noise map puts the same cloud density everywhere, so the expected shadow does not
    /// depend on the position or the movement of the clouds.
    /// </summary>
    readonly Texture2D whiteTexture = Texture2D.whiteTexture;

    public TerrainEffectTests()
    {
        // The camera looks down at flat terrain.
        camera.transform.position = new(0f, 10f, 0f);
        camera.transform.LookAt(default);
        // Dark gray leaves room in both directions: fog and the debug texture can raise the green
        // channel to 1, and cloud shadows can halve it.
        AddUnlitBox(default, new(40f, 0.1f, 40f), new(0.2f, 0.2f, 0.2f));
    }

    /// <summary>
    /// The delegates are static and would otherwise outlive the test, so that later tests would
    /// render with this test's mask or debug texture.
    /// </summary>
    public override void Dispose()
    {
        (NBRPRenderConfigSetting.SetFogTexture, NBRPRenderConfigSetting.SetDebugTexture) = (null, null);
        base.Dispose();
    }

    /// <summary>
    /// Renders a new frame on each call, so a setting that was changed just before already counts.
    /// Green alone is enough, because the slab is gray and the fog in these tests is green or
    /// compared with this gray.
    /// </summary>
    float Brightness()
    {
        RenderFrame();
        return ScreenColor().g;
    }

    [Fact]
    public void FogOfWarCoversMaskedTerrain()
    {
        float initialBrightness = Brightness();
        WarFog fog = profile.Add<WarFog>();
        fog.isActive.value = true;
        fog.color0.value = fog.color1.value = Color.green;
        fog.noiseDarken.value = 0f;
        // The mask hides one half of the terrain. The value 63 means full fog.
        var mask = new Texture2D(64, 1, GraphicsFormat.R8G8B8A8_UNorm, mipChain: false) { wrapMode = TextureWrapMode.Clamp };
        mask.SetPixels([.. Enumerable.Range(0, 64).Select(i => i < 32 ? Color.black : new Color(63f / 255f, 0f, 0f))]);
        // Active fog without a provider must leave the image exactly as it was.
        Assert.Equal(initialBrightness, Brightness());
        NBRPRenderConfigSetting.SetFogTexture = ProvideMask;
        RenderFrame();
        Color left = ScreenColor(Width / 2 - 50);
        Color right = ScreenColor(Width / 2 + 50);
        // Which side is foggy depends on how the downward view is turned, so the test only demands
        // that one side is fully green and that the other keeps the baseline.
        Assert.Equal(1f, MathF.Max(left.g, right.g), 0.05f);
        Assert.Equal(initialBrightness, MathF.Min(left.g, right.g), 0.02f);
        // The provider returns no mask any more, or no provider is set.
        NBRPRenderConfigSetting.SetFogTexture = ProvideNothing;
        Assert.Equal(initialBrightness, Brightness());
        NBRPRenderConfigSetting.SetFogTexture = null;
        Assert.Equal(initialBrightness, Brightness());

        // The mask spans x from -10 to 10, so the border between texels 31 and 32 lies at x = 0,
        // right below the camera. The two pixels read by the test are 50 columns to either side of
        // it.
        Texture2D? ProvideMask(out float minX, out float minZ, out float maxX, out float maxZ)
        {
            (minX, minZ, maxX, maxZ) = (-10f, -10f, 10f, 10f);
            return mask;
        }

        static Texture2D? ProvideNothing(out float minX, out float minZ, out float maxX, out float maxZ)
        {
            // C# requires values for the out parameters even when no mask is returned.
            minX = minZ = maxX = maxZ = 0f;
            return null;
        }
    }

    /// <summary>The portrait is rendered after the scene and uses another effect with the same shader.</summary>
    [Fact]
    public void PortraitHasNoCloudShadows()
    {
        GraphicsSettings.renderPipelineAsset = Resources.Load<NimbraRenderPipelineAsset>("pipeline/Pipeline.json");
        Camera portraitCamera = AddCamera(camera.transform.position, default);
        portraitCamera.depth = 1f;
        // The index refers to the configuration array of the asset loaded above, so this test
        // depends on the order of the entries there.
        portraitCamera.sceneObject.AddComponent<NimbraAdditionalCameraData>().renderConfigIndex = 4;
        RenderTexture portrait = portraitCamera.targetTexture = new(16, 16, 24, GraphicsFormat.R8G8B8A8_SRGB);
        float initialBrightness = Brightness();
        // Brightness() has just rendered both cameras, so the portrait is already filled. In the
        // same way, the last assertion reads the portrait from the frame that the assertion before
        // it rendered.
        Color portraitColor = PixelOf(portrait, 8, 8);
        AddClouds().m_NoiseMap.Override(whiteTexture);
        Assert.Equal(initialBrightness * 0.5f, Brightness(), 0.02f);
        Assert.Equal(portraitColor, PixelOf(portrait, 8, 8));
    }

    [Theory]
    [InlineData("Pipeline")]
    [InlineData("NBRPRenderPipelineAsset_Mideum")]
    public void CloudShadowsDarkenTerrain(string pipeline)
    {
        GraphicsSettings.renderPipelineAsset = Resources.Load<NimbraRenderPipelineAsset>($"pipeline/{pipeline}.json");
        // Enabled before the baseline is taken, so that both sides of each comparison include it.
        profile.Add<EdgeSmoothing>().enable.Override(true);
        float initialBrightness = Brightness();
        SceneWeather weather = AddClouds();
        // Clouds without a noise map cast no shadow.
        Assert.Equal(initialBrightness, Brightness());
        weather.m_NoiseMap.Override(whiteTexture);
        Assert.Equal(initialBrightness * 0.5f, Brightness(), 0.02f);
        weather.isActive.value = false;
        Assert.Equal(initialBrightness, Brightness());
    }

    /// <summary>
    /// A change of the wind speed affects the movement from now on, not the distance that the clouds have already moved.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void WindSpeedChangeDoesNotShiftClouds(bool usesSceneWeather)
    {
        var stripes = new Texture2D(64, 1, GraphicsFormat.R8G8B8A8_UNorm);
        stripes.SetPixels([.. Enumerable.Range(0, 64).Select(i => i < 32 ? Color.black : Color.white)]);
        stripes.Apply();
        ClampedFloatParameter speed;
        if (usesSceneWeather)
        {
            SceneWeather weather = AddClouds();
            weather.m_NoiseMap.Override(stripes);
            // This is the parameter object in the profile, not a copy of its value, so the
            // assignment to speed.value further down changes the active effect.
            speed = weather.m_NoiseSpeed0;
        }
        else
        {
            GlobalWeather weather = profile.Add<GlobalWeather>();
            weather.m_IsActive.value = true;
            weather.m_DepthFog.value = false;
            weather.m_CloudShadow.Override(true);
            weather.m_NoiseMap.Override(stripes);
            speed = weather.m_NoiseSpeed0;
        }
        // Lets the clouds move for 20 * 0.3 = 6 seconds. If the offset were computed as total time
        // times speed, the new speed would apply to these 6 seconds as well and the stripes would
        // jump.
        for (int i = 0; i < 20; i++)
            Engine.Frame.Run(0.3);
        RenderFrame();
        Color[] initialPixels = PixelsOf(Device.Screen);
        speed.value = 0.1f;
        RenderFrame();
        // The images can only be identical if RenderFrame() itself does not move the clouds. The
        // time for the next check therefore comes from an explicit step of 0.3 seconds, which
        // proves that the clouds do move at the new speed.
        Assert.Equal(initialPixels, PixelsOf(Device.Screen));
        Engine.Frame.Run(0.3);
        CameraRendering.RenderFrame();
        Assert.NotEqual(initialPixels, PixelsOf(Device.Screen));
    }

    [Fact]
    public void DepthOfFieldBlursCloudShadows()
    {
        // The wall has the same color as the background next to it.
        camera.transform.SetPositionAndRotation(new(0f, 30f, 0f), Quaternion.identity);
        camera.backgroundColor = Color.gray;
        // The wall reaches from x = 0 to x = 40, so its left edge is in the middle of the image.
        // As wall and background have the same gray, only the cloud shadow on the wall makes this
        // edge visible.
        AddUnlitBox(new(20f, 30f, 20f), new(40f, 60f, 1f), Color.gray);
        AddClouds().m_NoiseMap.Override(whiteTexture);
        Assert.True(MaxContrast() > 0.1f);
        DepthOfField depthOfField = profile.Add<DepthOfField>();
        depthOfField.mode.Override(DepthOfFieldMode.Bokeh);
        // The wall begins at a distance of 19.5, far behind the focus, so its edge must be
        // blurred.
        depthOfField.focusDistance.Override(1f);
        depthOfField.focalLength.Override(200f);
        depthOfField.aperture.Override(1f);
        // The upper limit shows that the shadow's edge is blurred; the lower limit shows that the
        // shadow is still there at all.
        Assert.InRange(MaxContrast(), 0.002f, 0.04f);

        // Returns the largest step between neighboring columns in the middle half of the image,
        // which includes the edge of the wall.
        float MaxContrast()
        {
            RenderFrame();
            return Enumerable
                .Range(Width / 4, Width / 2)
                .Max(x => MathF.Abs(ScreenColor(x).gamma.g - ScreenColor(x + 1).gamma.g));
        }
    }

    /// <summary>
    /// An opaque pane in the sun has no cloud shadow, even if the terrain behind it has one. Terrain behind a clear pane keeps
    /// its shadow.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void TransparentObjectsHaveTheirOwnCloudShadow(bool isOpaque)
    {
        // The western half of the terrain is in the shadow.
        camera.transform.position = new(40f, 40f, 20f);
        camera.transform.LookAt(new(-40f, 0f, 20f));
        // The view ray meets the ground near x = -40, but the slab of the constructor ends at x =
        // -20.
        AddUnlitBox(default, new(200f, 0.1f, 200f), new(0.2f, 0.2f, 0.2f));
        // The view ray falls by 1 unit for every 2 units to the west. From (40, 40) it passes the
        // pane's center at x = 20, y = 30, above the sunny half, and then reaches the ground near
        // x = -40, in the shadow.
        Material pane = AddUnlitBox(new(20f, 30f, 20f), new(1f, 5f, 5f), isOpaque ? Color.gray : Color.clear)
            .GetComponent<Renderer>()!
            .sharedMaterial!;
        pane.renderQueue = 3000;
        // The depth buffer keeps the terrain behind the pane. A shadow computed from that depth
        // alone would darken the opaque pane with the shadow of the terrain.
        pane.SetFloat("_ZWrite", 0f);
        if (!isOpaque)
            pane.SetFloat("_DstBlend", 1f);
        // Taken with the pane in place, so it is the brightness of the pane if that is opaque, and
        // of the terrain otherwise.
        float initialBrightness = Brightness();
        var clouds = new Texture2D(64, 1, GraphicsFormat.R8G8B8A8_UNorm);
        clouds.SetPixels([.. Enumerable.Range(0, 64).Select(i => i < 32 ? Color.black : Color.white)]);
        clouds.Apply();
        SceneWeather weather = AddClouds();
        weather.m_NoiseMap.Override(clouds);
        weather.m_NoiseCover.value = 0.75f;
        Assert.Equal(isOpaque ? initialBrightness : 0.5f * initialBrightness, Brightness(), 0.02f);
    }

    [Fact]
    public void ChromaticAberrationIncludesCloudShadows()
    {
        AddClouds().m_NoiseMap.Override(whiteTexture);
        profile.Add<ChromaticAberration>().intensity.Override(1f);
        RenderFrame();
        // The effect shifts the color channels apart, and more so away from the center, hence a
        // column off the center. Slab and shadow are both uniform, so red and blue only differ if
        // the shadow is missing from some of the shifted samples.
        Color shadowColor = ScreenColor(Width / 3);
        Assert.Equal(shadowColor.r, shadowColor.b, 0.01f);
    }

    /// <summary>
    /// Adds active clouds but no noise map, so the caller has to set one before a shadow appears.
    /// The fog starts at 1000, far behind the scenes used here, so that only the shadow changes the
    /// brightness.
    /// </summary>
    SceneWeather AddClouds()
    {
        SceneWeather weather = profile.Add<SceneWeather>();
        weather.isActive.value = true;
        weather.fogDepthStart.Override(1000f);
        weather.m_CloudShadow.Override(true);
        return weather;
    }

    [Fact]
    public void DebugTextureIsProjectedOntoTerrain()
    {
        float initialBrightness = Brightness();
        NBRPRenderConfigSetting.SetDebugTexture = ProvideTexture;
        Assert.Equal(1f, Brightness(), 0.01f);
        NBRPRenderConfigSetting.SetDebugTexture = null;
        Assert.Equal(initialBrightness, Brightness());

        // The area of 200 by 200 units covers the whole slab.
        Texture? ProvideTexture(out float minX, out float minZ, out float maxX, out float maxZ)
        {
            (minX, minZ, maxX, maxZ) = (-100f, -100f, 100f, 100f);
            return whiteTexture;
        }
    }

    [Fact]
    public void GlobalFogOfWarWorksWithoutMask()
    {
        float initialBrightness = Brightness();
        var feature = (DRenderFeatureFogOfWar)config.m_RendererFeatures.Find(feature => feature is DRenderFeatureFogOfWar)!;
        feature.globalWarFogMaterial = new(Shader.Find("PostEffects/FogOfWar")!);
        feature.globalWarFogMaterial.SetFloat("_Start", 0f);
        feature.globalWarFogMaterial.SetFloat("_Range", 1f);
        // The material alone has no effect; the fog must also be active in the profile.
        Assert.Equal(initialBrightness, Brightness());
        profile.Add<WarFog>().isActive.value = true;
        // With a tolerance, NotEqual demands a difference of more than 0.02.
        Assert.NotEqual(initialBrightness, Brightness(), 0.02f);
    }
}
