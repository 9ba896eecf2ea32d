using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.Weather;

/// <summary>Tests that fog depends on the distance of each object.</summary>
public class FogTests : EffectTest
{
    static readonly Color green = new(0f, 1f, 0f);

    public FogTests() => AddWallAndPane(100f);

    void SetSceneFog(FogType type = FogType.Default)
    {
        SceneSetting setting = look.Add<SceneSetting>();
        setting.isActive.value = true;
        setting.fogType.value = (int)type;
        SceneWeather weather = look.Add<SceneWeather>();
        weather.isActive.value = true;
        weather.fogColor.Override(green);
        weather.fogDepthStart.Override(10f);
        weather.fogDepthDensity.Override(0.5f);
        weather.fogHeightDensity.Override(0.001f);
        weather.fogHeightStart.Override(1000f);
    }

    void SetWeather(bool isHigh = true)
    {
        GlobalWeather weather = look.Add<GlobalWeather>();
        weather.m_IsActive.value = true;
        weather.m_FogColor.value = green;
        weather.m_DepthFog.value = isHigh;
        weather.m_HeightFog.value = !isHigh;
        weather.m_FogDepthStart.value = 20f;
        weather.m_FogDepthRange.value = 30f;
        weather.m_FogHeightStart.value = -1000f;
    }

    [Theory]
    [InlineData("scene")]
    [InlineData("stage")]
    [InlineData("weather")]
    public void FarThingsVanishAndNearOnesDoNot(string fog)
    {
        if (fog == "weather")
            SetWeather();
        else
            SetSceneFog(fog == "stage" ? FogType.HDStage : FogType.Default);
        RenderFrame();
        Color far = Seen(x: Width * 3 / 4);
        Color near = Seen(x: Width / 4);
        Assert.True(far.g > 0.9f && far.r < 0.05f, $"{far}");
        Assert.True(near.r > 0.9f && near.g < 0.05f, $"{near}");
    }

    /// <summary>
    /// An opaque pane, which is drawn before the fog, and a transparent pane, which is drawn after it, have the same distance
    /// from the center of the effect and must have the same color.
    /// </summary>
    [Theory]
    [InlineData("stage")]
    [InlineData("sky")]
    [InlineData("clouds of fog")]
    [InlineData("glow of the sun")]
    [InlineData("shadows of clouds")]
    public void SeeThroughThingsStandInTheSameAir(string air)
    {
        AddGlow(new(6f, 0f, 40f), new(10f, 10f, 0.1f), Color.white);
        Material glass = AddGlow(new(17f, 0f, 40f), new(10f, 10f, 0.1f), Color.white).GetComponent<Renderer>()!.sharedMaterial!;
        glass.renderQueue = 3000;
        glass.SetFloat("_ZWrite", 0f);
        RenderFrame();
        float clear = Seen(Width / 2 + 25).r;
        switch (air)
        {
            case "stage":
                SetSceneFog(FogType.HDStage);
                look.Get<SceneWeather>()!.fogDepthDensity.Override(0.02f);
                look.Get<SceneWeather>()!.fogHeightDensity.Override(0.5f);
                break;
            case "sky":
                SetSceneFog(FogType.Skybox);
                look.Get<SceneWeather>()!.fogDepthDensity.Override(0.02f);
                look.Get<SceneWeather>()!.fogSkyboxTexture.Override(CubeOf(new(0f, 0.5f, 1f)));
                break;
            case "clouds of fog":
                SetSceneFog(FogType.Volumes);
                look.Get<SceneWeather>()!.fogDepthStart.Override(5000f);
                look.Get<SceneWeather>()!.fogVolume0Color.Override(new(0f, 0.2f, 0.8f));
                look.Get<SceneWeather>()!.fogVolume0Origin.Override(new(8.6f, 0f, 30f, 25f));
                break;
            case "glow of the sun":
                AddSun(0f, 195.8f);
                SetWeather();
                look.Get<GlobalWeather>()!.m_FogColor.value = Color.black;
                look.Get<GlobalWeather>()!.m_FogDepthRange.value = 10f;
                break;
            case "shadows of clouds":
                SetWeather();
                look.Get<GlobalWeather>()!.m_DepthFog.value = false;
                look.Get<GlobalWeather>()!.m_CloudShadow.Override(true);
                look.Get<GlobalWeather>()!.m_NoiseMap.Override(Texture2D.whiteTexture);
                break;
        }
        RenderFrame();
        Color solid = Seen(Width / 2 + 25);
        Color seeThrough = Seen(Width / 2 + 70);
        Assert.True(solid.r < clear - 0.1f, $"{solid}");
        Assert.True(((Vector4)(solid - seeThrough)).magnitude < 0.05f, $"{solid} {seeThrough}");
    }

    /// <summary>Without the scene setting, only uniform fog is drawn, and no fog volumes.</summary>
    [Fact]
    public void CloudsOfFogGoWithTheSceneSetting()
    {
        SetSceneFog(FogType.Volumes);
        SceneWeather weather = look.Get<SceneWeather>()!;
        weather.fogVolume0Color.Override(Color.red);
        weather.fogVolume0Origin.Override(new(10f, 0f, 20f, 4f));
        RenderFrame();
        Assert.True(Seen(Width / 2 + 83).r > 0.2f, $"{Seen(Width / 2 + 83)}");
        look.Get<SceneSetting>()!.isActive.value = false;
        RenderFrame();
        Assert.Equal(0f, Seen(Width / 2 + 83).r, 0.05f);
        Assert.Equal(1f, Seen(Width / 2 + 83).g, 0.05f);
    }

    [Fact]
    public void AWayHasNoLength()
    {
        SetSceneFog();
        SceneWeather weather = look.Get<SceneWeather>()!;
        weather.fogInscatterColor.value = new(0f, 0f, 0.2f);
        RenderFrame();
        Color glow = Seen(x: Width * 3 / 4);
        weather.fogInscatterVector.value = new(0f, 0f, 3f);
        RenderFrame();
        Assert.True(glow.b > 0.01f);
        Assert.Equal(glow, Seen(x: Width * 3 / 4));
    }

    [Fact]
    public void LowFogLeavesTheHeightsClear()
    {
        SetWeather(isHigh: false);
        RenderFrame();
        Assert.True(Seen(x: Width * 3 / 4).r > 0.9f);
    }

    /// <summary>Fog values of the last frame must not affect the next one.</summary>
    [Fact]
    public void FogGoesWithItsVolume()
    {
        SetSceneFog();
        SetWeather();
        RenderFrame();
        look.Get<SceneWeather>()!.isActive.value = false;
        look.Get<GlobalWeather>()!.m_IsActive.value = false;
        RenderFrame();
        Assert.True(Seen(x: Width * 3 / 4).r > 0.9f);
        Assert.DoesNotContain("FogPass", passes.Names);
    }

    /// <summary>With a small weight of its volume, the fog is weak.</summary>
    [Theory]
    [InlineData("scene")]
    [InlineData("weather")]
    [InlineData("height")]
    public void FogComesWithTheWeightOfItsVolume(string fog)
    {
        switch (fog)
        {
            case "scene":
                SetSceneFog();
                break;
            case "weather":
                SetWeather();
                break;
            default:
                look.Add<ExponentialHeightFog>().Enable.Override(true);
                look.Get<ExponentialHeightFog>()!.FogIntensity.Override(0.5f);
                break;
        }
        AddGlow(new(0f, 0f, 90f), new(400f, 400f, 1f), Color.red);
        camera.transform.position = new(0f, 0f, -100f);
        RenderFrame();
        Color inside = Seen(x: Width * 3 / 4);
        SceneObject.Find("Look")!.GetComponent<Volume>()!.weight = 0.01f;
        RenderFrame();
        Color border = Seen(x: Width * 3 / 4);
        Assert.True(inside.r < 0.7f && border.r > 0.95f && border.g < 0.05f, $"{inside} {border}");
    }

    [Fact]
    public void ScriptsSetHowFarOneSees()
    {
        SetWeather();
        RenderFrame();
        Assert.Equal((20f, 30f), (NBRPRenderConfigSetting.fogDepthStart, NBRPRenderConfigSetting.fogDepthRange));
        NBRPRenderConfigSetting.SetIsModifyFogValue(true);
        NBRPRenderConfigSetting.SetFogDepthStart(200f);
        RenderFrame();
        NBRPRenderConfigSetting.SetIsModifyFogValue(false);
        Assert.True(Seen(x: Width * 3 / 4).r > 0.9f);
    }

    [Theory]
    [InlineData(0.2f, 0.5f, 0.5f, 1, 2, 0.5f)]
    [InlineData(0f, 0f, 0f, 1, 2, 1f)]
    [InlineData(0.9f, 0.2f, 0.3f, 0, 2, 0.75f)]
    [InlineData(0.6f, 0.2f, 0.1f, 0, 1, 0.75f)]
    public void TheTwoHeaviestSkiesAreShown(float w0, float w1, float w2, int first, int second, float share)
    {
        Cubemap[] skies = [CubeOf(Color.red), CubeOf(Color.green), CubeOf(Color.blue)];
        SkyBoxLerp lerp = look.Add<SkyBoxLerp>();
        (lerp.sky0.value, lerp.sky1.value, lerp.sky2.value) = (skies[0], skies[1], skies[2]);
        (lerp.weight0.value, lerp.weight1.value, lerp.weight2.value) = (w0, w1, w2);
        var (shownFirst, shownSecond, shownShare) = DRenderFeatureSkyBoxLerp.Choose(lerp);
        Assert.Equal((skies[first], skies[second]), (shownFirst, shownSecond));
        Assert.Equal(share, shownShare, 0.0001f);

        // Look past the wall.
        camera.transform.rotation = Quaternion.Euler(0f, 180f, 0f);
        RenderFrame();
        Color seen = Seen();
        Assert.Equal(share, first == 0 ? seen.r : seen.g, 0.02f);
        Assert.Equal(1f - share, second == 1 ? seen.g : seen.b, 0.02f);

        // The sky also fills the image of an orthographic camera.
        camera.orthographic = true;
        RenderFrame();
        Assert.Equal(seen.r + seen.g, Seen(2, 2).r + Seen(2, 2).g, 0.02f);
    }

    /// <summary>If terrain fades into an image of the sky, the sky behind it must stay visible.</summary>
    [Theory]
    [InlineData(FogType.Default, 1f)]
    [InlineData(FogType.Skybox, 0f)]
    public void FogCoversTheSkyUnlessItLooksLikeIt(FogType type, float hidden)
    {
        SetSceneFog(type);
        SkyBoxLerp lerp = look.Add<SkyBoxLerp>();
        lerp.sky0.value = lerp.sky1.value = lerp.sky2.value = CubeOf(Color.blue);
        camera.transform.rotation = Quaternion.Euler(0f, 180f, 0f);
        RenderFrame();
        Assert.Equal(hidden, Seen().g, 0.02f);
        Assert.Equal(1f - hidden, Seen().b, 0.02f);
    }

    /// <summary>
    /// The apparent size of fog volumes depends on the camera like that of other objects, and they are visible without other fog.
    /// </summary>
    [Theory]
    [InlineData(60f)]
    [InlineData(20f)]
    [InlineData(0f)]
    public void CloudsHaveASizeInTheWorld(float fieldOfView)
    {
        SetSceneFog(FogType.Volumes);
        SceneWeather weather = look.Get<SceneWeather>()!;
        weather.fogDepthStart.Override(5000f);
        weather.fogVolume0Color.Override(Color.red);
        weather.fogVolume0Origin.Override(new(0f, 0f, 20f, 4f));
        camera.orthographic = fieldOfView == 0f;
        camera.fieldOfView = fieldOfView;
        float halfHeight = camera.orthographic ? camera.orthographicSize : 20f * MathF.Tan(fieldOfView * 0.5f * Mathf.Deg2Rad);
        RenderFrame();
        // At half the radius of the fog volume, half of the background is visible.
        Assert.Equal(0f, Seen().g, 0.02f);
        Assert.Equal(0.5f, Seen(Width / 2 + (int)(Height / 2 * 2f / halfHeight)).g, 0.06f);

        // Look past the wall at a fog volume in front of the sky.
        camera.transform.rotation = Quaternion.Euler(0f, 180f, 0f);
        weather.fogVolume0Origin.value = new(0f, 0f, -20f, 4f);
        SceneLighting.skybox = new(Shader.Find("Sky/Gradient")!);
        camera.clearFlags = CameraClearFlags.Skybox;
        RenderFrame();
        Assert.Equal(0f, Seen().b, 0.02f);
    }
}
