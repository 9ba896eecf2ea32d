/*
 * Tests two separate ways to set fog, SceneSetting with SceneWeather and GlobalWeather, along with
 * height fog and the blending of skyboxes. The constructor builds a near pane on the left of the
 * image and a distant wall that is visible on the right. SetSceneFog and SetGlobalWeather add and
 * fill the volume components, so they have to run before a test fetches these with profile.Get to
 * adjust them. After rendering, the pixels show by their color channels how much fog lies in front
 * of each object.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace RenderFeaturesTests.Weather;

/// <summary>Tests that fog depends on the distance of each object.</summary>
public class FogTests : EffectTest
{
    /// <summary>
    /// The fog contains no red, while the pane and the wall do. The red channel therefore shows how
    /// much of an object is still visible.
    /// </summary>
    static readonly Color green = new(0f, 1f, 0f);

    public FogTests() => AddWallAndPane(100f);

    /// <summary>
    /// Activates both components, because scene fog is set in the weather but its type in the scene
    /// setting. The default values put the near pane in front of the fog and hide the wall.
    /// </summary>
    void SetSceneFog(FogType type = FogType.Default)
    {
        SceneSetting setting = profile.Add<SceneSetting>();
        setting.isActive.value = true;
        setting.fogType.value = (int)type;
        SceneWeather weather = profile.Add<SceneWeather>();
        weather.isActive.value = true;
        weather.fogColor.Override(green);
        weather.fogDepthStart.Override(10f);
        weather.fogDepthDensity.Override(0.5f);
        weather.fogHeightDensity.Override(0.001f);
        weather.fogHeightStart.Override(1000f);
    }

    /// <summary>
    /// Switches on either depth fog or height fog, but not both. Depth fog begins at 20 and is
    /// complete at 20 + 30 = 50. Height fog begins at -1000, far below the objects.
    /// </summary>
    void SetGlobalWeather(bool isDepthFog = true)
    {
        GlobalWeather weather = profile.Add<GlobalWeather>();
        weather.m_IsActive.value = true;
        weather.m_FogColor.value = green;
        weather.m_DepthFog.value = isDepthFog;
        weather.m_HeightFog.value = !isDepthFog;
        weather.m_FogDepthStart.value = 20f;
        weather.m_FogDepthRange.value = 30f;
        weather.m_FogHeightStart.value = -1000f;
    }

    /// <summary>
    /// The name selects the source of the fog: "weather" uses GlobalWeather and the others the
    /// scene setting, with the type HDStage or Default. The result must be the same for all three.
    /// </summary>
    [Theory]
    [InlineData("scene")]
    [InlineData("HD stage")]
    [InlineData("weather")]
    public void FogHidesOnlyDistantObjects(string fog)
    {
        if (fog == "weather")
            SetGlobalWeather();
        else
            SetSceneFog(fog == "HD stage" ? FogType.HDStage : FogType.Default);
        RenderFrame();
        Color farColor = ScreenColor(x: Width * 3 / 4);
        Color nearColor = ScreenColor(x: Width / 4);
        Assert.True(farColor.g > 0.9f && farColor.r < 0.05f, $"{farColor}");
        Assert.True(nearColor.r > 0.9f && nearColor.g < 0.05f, $"{nearColor}");
    }

    /// <summary>
    /// An opaque pane, which is drawn before the fog, and a transparent pane, which is drawn after it, have the same distance
    /// from the center of the effect and must have the same color.
    /// </summary>
    [Theory]
    [InlineData("HD stage")]
    [InlineData("skybox")]
    [InlineData("fog volume")]
    [InlineData("sun glow")]
    [InlineData("cloud shadows")]
    public void TransparentObjectsHaveSameFogAsOpaqueOnes(string effect)
    {
        // The panes cover x from 1 to 11 and from 12 to 22 at the same depth, so the middle
        // between them is at 11.5. Effects with a center are aimed there.
        AddUnlitBox(new(6f, 0f, 40f), new(10f, 10f, 0.1f), Color.white);
        Material glass = AddUnlitBox(new(17f, 0f, 40f), new(10f, 10f, 0.1f), Color.white)
            .GetComponent<Renderer>()!
            .sharedMaterial!;
        // 3000 is the queue for transparent objects, which moves this pane behind the fog in the
        // drawing order. It writes no depth, so the fog pass cannot take its distance from the
        // depth buffer.
        glass.renderQueue = 3000;
        glass.SetFloat("_ZWrite", 0f);
        RenderFrame();
        // Reference for the check that the effect is visible at all. Otherwise two panes without
        // fog would pass as equal.
        float clearBrightness = ScreenColor(Width / 2 + 25).r;
        switch (effect)
        {
            case "HD stage":
                SetSceneFog(FogType.HDStage);
                profile.Get<SceneWeather>()!.fogDepthDensity.Override(0.02f);
                profile.Get<SceneWeather>()!.fogHeightDensity.Override(0.5f);
                break;
            case "skybox":
                SetSceneFog(FogType.Skybox);
                profile.Get<SceneWeather>()!.fogDepthDensity.Override(0.02f);
                profile.Get<SceneWeather>()!.fogSkyboxTexture.Override(CreateCubemap(new(0f, 0.5f, 1f)));
                break;
            case "fog volume":
                SetSceneFog(FogType.Volumes);
                // Moves the depth fog far behind the scene, so that just the fog volume colors the
                // panes.
                profile.Get<SceneWeather>()!.fogDepthStart.Override(5000f);
                profile.Get<SceneWeather>()!.fogVolume0Color.Override(new(0f, 0.2f, 0.8f));
                // The center is at a depth of 30, in front of the panes. On the line from the
                // camera to the middle between them, x is 11.5 * 30 / 40, or about 8.6.
                profile.Get<SceneWeather>()!.fogVolume0Origin.Override(new(8.6f, 0f, 30f, 25f));
                break;
            case "sun glow":
                // The light travels at a heading of 195.8 degrees, so the sun stands at 15.8. At a
                // depth of 40 this is x = 40 * tan(15.8°), or about 11.3, close to the middle
                // between the panes.
                AddSun(0f, 195.8f);
                SetGlobalWeather();
                profile.Get<GlobalWeather>()!.m_FogColor.value = Color.black;
                // The fog is now complete at 20 + 10 = 30, in front of both panes at 40.
                profile.Get<GlobalWeather>()!.m_FogDepthRange.value = 10f;
                break;
            case "cloud shadows":
                SetGlobalWeather();
                // Depth fog is off and height fog was not switched on, so the cloud shadows alone
                // darken the panes. A white noise map shades both equally, wherever it is sampled.
                profile.Get<GlobalWeather>()!.m_DepthFog.value = false;
                profile.Get<GlobalWeather>()!.m_CloudShadow.Override(true);
                profile.Get<GlobalWeather>()!.m_NoiseMap.Override(Texture2D.whiteTexture);
                break;
        }
        RenderFrame();
        Color opaqueColor = ScreenColor(Width / 2 + 25);
        Color transparentColor = ScreenColor(Width / 2 + 70);
        Assert.True(opaqueColor.r < clearBrightness - 0.1f, $"{opaqueColor}");
        // The length of the difference covers all four channels, including alpha.
        Assert.True(((Vector4)(opaqueColor - transparentColor)).magnitude < 0.05f, $"{opaqueColor} {transparentColor}");
    }

    /// <summary>Without the scene setting, only uniform fog is drawn, and no fog volumes.</summary>
    [Fact]
    public void FogVolumesRequireSceneSetting()
    {
        SetSceneFog(FogType.Volumes);
        SceneWeather weather = profile.Get<SceneWeather>()!;
        weather.fogVolume0Color.Override(Color.red);
        // The first three numbers are the center and the fourth is the radius. The volume lies to
        // the right of the near pane, where the pixel at Width / 2 + 83 meets it.
        weather.fogVolume0Origin.Override(new(10f, 0f, 20f, 4f));
        RenderFrame();
        Assert.True(ScreenColor(Width / 2 + 83).r > 0.2f, $"{ScreenColor(Width / 2 + 83)}");
        profile.Get<SceneSetting>()!.isActive.value = false;
        RenderFrame();
        Assert.Equal(0f, ScreenColor(Width / 2 + 83).r, 0.05f);
        Assert.Equal(1f, ScreenColor(Width / 2 + 83).g, 0.05f);
    }

    /// <summary>
    /// The first image uses the default direction. A vector of length 3 along z must give exactly
    /// the same glow, so this relies on the default pointing along z as well.
    /// </summary>
    [Fact]
    public void InscatterDirectionIsNormalized()
    {
        SetSceneFog();
        SceneWeather weather = profile.Get<SceneWeather>()!;
        weather.fogInscatterColor.value = new(0f, 0f, 0.2f);
        RenderFrame();
        Color glow = ScreenColor(x: Width * 3 / 4);
        weather.fogInscatterVector.value = new(0f, 0f, 3f);
        RenderFrame();
        // Without a visible glow, the comparison would hold for any direction.
        Assert.True(glow.b > 0.01f);
        Assert.Equal(glow, ScreenColor(x: Width * 3 / 4));
    }

    /// <summary>
    /// Counterpart to the depth fog: the wall is just as distant, but lies far above the start of
    /// the height fog and must keep its color.
    /// </summary>
    [Fact]
    public void LowFogKeepsHighAreasClear()
    {
        SetGlobalWeather(isDepthFog: false);
        RenderFrame();
        Assert.True(ScreenColor(x: Width * 3 / 4).r > 0.9f);
    }

    /// <summary>Fog values of the last frame must not affect the next one.</summary>
    [Fact]
    public void FogEndsWithItsVolume()
    {
        SetSceneFog();
        SetGlobalWeather();
        RenderFrame();
        // Both sources are switched off together, and a single frame has to be enough to clear the
        // fog and omit its pass.
        profile.Get<SceneWeather>()!.isActive.value = false;
        profile.Get<GlobalWeather>()!.m_IsActive.value = false;
        RenderFrame();
        Assert.True(ScreenColor(x: Width * 3 / 4).r > 0.9f);
        Assert.DoesNotContain("FogPass", passes.Names);
    }

    /// <summary>With a small weight of its volume, the fog is weak.</summary>
    [Theory]
    [InlineData("scene")]
    [InlineData("weather")]
    [InlineData("height")]
    public void FogFadesWithVolumeWeight(string fog)
    {
        switch (fog)
        {
            case "scene":
                SetSceneFog();
                break;
            case "weather":
                SetGlobalWeather();
                break;
            default:
                profile.Add<ExponentialHeightFog>().Enable.Override(true);
                profile.Get<ExponentialHeightFog>()!.FogIntensity.Override(0.5f);
                break;
        }
        // The box has no green, so green in its pixel comes from the fog. With the camera moved
        // back to -100, its front is 189.5 away, deep inside the fog.
        AddUnlitBox(new(0f, 0f, 90f), new(400f, 400f, 1f), Color.red);
        camera.transform.position = new(0f, 0f, -100f);
        RenderFrame();
        Color fullColor = ScreenColor(x: Width * 3 / 4);
        // At this weight, the fog must nearly vanish instead of keeping its strength with slightly
        // different distances.
        SceneObject.Find("Volume")!.GetComponent<Volume>()!.weight = 0.01f;
        RenderFrame();
        Color weakColor = ScreenColor(x: Width * 3 / 4);
        Assert.True(fullColor.r < 0.7f && weakColor.r > 0.95f && weakColor.g < 0.05f, $"{fullColor} {weakColor}");
    }

    [Fact]
    public void ScriptsCanOverrideFogDistance()
    {
        SetGlobalWeather();
        RenderFrame();
        // After a frame, the static values hold what the volume set. The script then replaces the
        // start with 200, which lies behind the wall.
        Assert.Equal((20f, 30f), (NBRPRenderConfigSetting.fogDepthStart, NBRPRenderConfigSetting.fogDepthRange));
        NBRPRenderConfigSetting.SetIsModifyFogValue(true);
        NBRPRenderConfigSetting.SetFogDepthStart(200f);
        RenderFrame();
        // The switch is static and would affect later tests. It is reset before the check, so a
        // failed assertion does not leave it on, and the pixel still shows the frame rendered
        // before.
        NBRPRenderConfigSetting.SetIsModifyFogValue(false);
        Assert.True(ScreenColor(x: Width * 3 / 4).r > 0.9f);
    }

    /// <summary>
    /// The two skies with the largest weights are returned in the order of their index, with the
    /// share of the first. Weights 0.9, 0.2 and 0.3 select skies 0 and 2 with 0.9 / 1.2 = 0.75. If
    /// all weights are 0, the share is 1, which avoids dividing by zero.
    /// </summary>
    [Theory]
    [InlineData(0.2f, 0.5f, 0.5f, 1, 2, 0.5f)]
    [InlineData(0f, 0f, 0f, 1, 2, 1f)]
    [InlineData(0.9f, 0.2f, 0.3f, 0, 2, 0.75f)]
    [InlineData(0.6f, 0.2f, 0.1f, 0, 1, 0.75f)]
    public void SkyBlendUsesTwoLargestWeights(float w0, float w1, float w2, int first, int second, float fraction)
    {
        // Each sky has its own color channel, so a pixel directly shows the share of each one.
        Cubemap[] skies = [CreateCubemap(Color.red), CreateCubemap(Color.green), CreateCubemap(Color.blue)];
        SkyBoxLerp blend = profile.Add<SkyBoxLerp>();
        (blend.sky0.value, blend.sky1.value, blend.sky2.value) = (skies[0], skies[1], skies[2]);
        (blend.weight0.value, blend.weight1.value, blend.weight2.value) = (w0, w1, w2);
        var (firstSkybox, secondSkybox, firstFraction) = DRenderFeatureSkyBoxLerp.SelectSkyboxes(blend);
        Assert.Equal((skies[first], skies[second]), (firstSkybox, secondSkybox));
        Assert.Equal(fraction, firstFraction, 0.0001f);

        // Look past the wall.
        camera.transform.rotation = Quaternion.Euler(0f, 180f, 0f);
        RenderFrame();
        Color pixel = ScreenColor();
        // The first sky is red or green and the second green or blue, so the indices decide which
        // channels to read.
        Assert.Equal(fraction, first == 0 ? pixel.r : pixel.g, 0.02f);
        Assert.Equal(1f - fraction, second == 1 ? pixel.g : pixel.b, 0.02f);

        // The sky also fills the image of an orthographic camera.
        camera.orthographic = true;
        RenderFrame();
        // A pixel in the corner shows that the sky reaches the edge of the image. The sum includes
        // the first sky in every case.
        Assert.Equal(pixel.r + pixel.g, ScreenColor(2, 2).r + ScreenColor(2, 2).g, 0.02f);
    }

    /// <summary>If terrain fades into an image of the sky, the sky behind it must stay visible.</summary>
    [Theory]
    [InlineData(FogType.Default, 1f)]
    [InlineData(FogType.Skybox, 0f)]
    public void FogCoversSkyExceptSkyboxFog(FogType type, float fogFraction)
    {
        SetSceneFog(type);
        SkyBoxLerp blend = profile.Add<SkyBoxLerp>();
        // With three equal skies, it does not matter which of them the weights select.
        blend.sky0.value = blend.sky1.value = blend.sky2.value = CreateCubemap(Color.blue);
        camera.transform.rotation = Quaternion.Euler(0f, 180f, 0f);
        RenderFrame();
        Assert.Equal(fogFraction, ScreenColor().g, 0.02f);
        Assert.Equal(1f - fogFraction, ScreenColor().b, 0.02f);
    }

    /// <summary>
    /// The apparent size of fog volumes depends on the camera like that of other objects, and they are visible without other fog.
    /// </summary>
    [Theory]
    [InlineData(60f)]
    [InlineData(20f)]
    [InlineData(0f)]
    public void FogVolumesHaveWorldSize(float fieldOfView)
    {
        SetSceneFog(FogType.Volumes);
        SceneWeather weather = profile.Get<SceneWeather>()!;
        weather.fogDepthStart.Override(5000f);
        weather.fogVolume0Color.Override(Color.red);
        weather.fogVolume0Origin.Override(new(0f, 0f, 20f, 4f));
        // A field of view of 0 stands for the orthographic case in the test data.
        camera.orthographic = fieldOfView == 0f;
        camera.fieldOfView = fieldOfView;
        // Half the height of the visible area at the distance of the volume. For 60 degrees it is
        // 20 * tan(30°), or about 11.5, and for 20 degrees about 3.5.
        float halfHeight = camera.orthographic ? camera.orthographicSize : 20f * MathF.Tan(fieldOfView * 0.5f * Mathf.Deg2Rad);
        RenderFrame();
        // At half the radius of the fog volume, half of the background is visible.
        Assert.Equal(0f, ScreenColor().g, 0.02f);
        // Converts an offset of 2, half the radius of 4, into pixels. At 60 degrees this is about
        // 17 percent of half the image height, and at 20 degrees about 57 percent.
        Assert.Equal(0.5f, ScreenColor(Width / 2 + (int)(Height / 2 * 2f / halfHeight)).g, 0.06f);

        // Look past the wall at a fog volume in front of the sky.
        camera.transform.rotation = Quaternion.Euler(0f, 180f, 0f);
        // The volume moves behind the original view, to the side the camera now faces. Here no
        // object lies behind it, so it must also be drawn over the sky.
        weather.fogVolume0Origin.value = new(0f, 0f, -20f, 4f);
        SceneLighting.skybox = new(Shader.Find("Sky/Gradient")!);
        camera.clearFlags = CameraClearFlags.Skybox;
        RenderFrame();
        Assert.Equal(0f, ScreenColor().b, 0.02f);
    }
}
