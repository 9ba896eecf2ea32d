/*
 * Runs xUnit tests that write values into volume components, render frames and then read what
 * arrived: global shader values, screen pixels, the sun light or the shadow data of the frame. The
 * constructor adds the scene setting, weather and water components to the inherited profile, and
 * the tests switch them on as needed. A changed setting shows up in the results only after another
 * call of RenderFrame, so each test alternates between changing, rendering and checking. Many
 * tests compare two frames of the same scene, which makes them independent of the absolute
 * brightness.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;
using VOSK.Rendering;

namespace RenderFeaturesTests.Settings;

/// <summary>
/// Tests that the scene settings in volumes reach the shaders, the sun and the shadows, and are reset afterwards.
/// </summary>
public class SceneSettingTests : EffectTest
{
    /// <summary>
    /// xUnit creates a new instance of the class for each test case, so these components are added
    /// anew by the constructor and values set by one case do not carry over through them.
    /// </summary>
    readonly SceneSetting setting;
    readonly SceneWeather weather;
    readonly SceneWater water;

    public SceneSettingTests()
    {
        setting = profile.Add<SceneSetting>();
        weather = profile.Add<SceneWeather>();
        water = profile.Add<SceneWater>();
    }

    /// <summary>
    /// The fallback is a zero vector, so a vector that was never set reads as zero.
    /// </summary>
    static Vector4 GetVector(int id) => Globals.Values.Get(id, default(Vector4));

    /// <summary>
    /// The fallback is -1 because tests expect 0 for effects that are switched off. A result of 0
    /// therefore shows that the value was written, not that it is missing.
    /// </summary>
    static float GetFloat(int id) => Globals.Values.Get(id, -1f);

    /// <summary>
    /// Overload of the inherited method for tests that depend on elapsed time. The engine frame has
    /// to run first, so that the cameras render with the clock already advanced by the given
    /// seconds.
    /// </summary>
    static void RenderFrame(double seconds)
    {
        Engine.Frame.Run(seconds);
        CameraRendering.RenderFrame();
    }

    /// <summary>
    /// The weather is active from the start, but its values arrive only while the scene setting is
    /// active too. Switching the setting off again must reset the rain to 0 within one frame.
    /// </summary>
    [Fact]
    public void WeatherRequiresSceneSetting()
    {
        weather.isActive.value = true;
        weather.precipitation.Override(0.5f);
        weather.windSpeed.Override(1f);
        RenderFrame();
        Assert.Equal(0f, GetFloat(GlobalShaderID.sceneRain));
        setting.isActive.value = true;
        RenderFrame();
        Assert.Equal(0.5f, GetFloat(GlobalShaderID.sceneRain));
        // A wind speed of 1 reaches the shaders as 0.1089, so the fourth component is not the
        // plain value of the setting.
        Assert.Equal(0.1089f, GetVector(GlobalShaderID.sceneWind).w, 4);
        setting.isActive.value = false;
        RenderFrame();
        Assert.Equal(0f, GetFloat(GlobalShaderID.sceneRain));
    }

    /// <summary>Rain darkens the terrain, but not below a roof or in a lake.</summary>
    [Fact]
    public void RainDarkensOnlyOpenTerrain()
    {
        // The first index is the color channel and the second the coefficient. With only
        // coefficient 0 set, light is equal from all directions, so pixels on the left and right
        // of the terrain can be compared.
        SceneLighting.ambientProbe = new()
        {
            [0, 0] = 0.5f,
            [1, 0] = 0.5f,
            [2, 0] = 0.5f,
        };
        setting.isActive.value = weather.isActive.value = true;
        SceneObject terrain = AddBox(new(0f, -2f, 10f), new(40f, 1f, 30f), Color.gray);
        terrain.GetComponent<Renderer>()!.sharedMaterial!.SetFloat("_Smoothness", 0f);
        // The roof spans x from -20 to 0 and the terrain x from -20 to 20. The left half of the
        // image therefore shows covered ground and the right half open ground.
        SceneObject roof = AddBox(new(-10f, 20f, 10f), new(20f, 1f, 30f), Color.gray);
        roof.layer = LayerMask.NameToLayer("Scenery");
        RenderFrame();
        Color dryColor = ScreenColor(Width / 4, 40);
        weather.precipitation.Override(1f);
        RenderFrame();
        Assert.Equal(dryColor.g, ScreenColor(Width / 4, 40).g, 0.01f);
        // The dry color was measured on the left, but it also serves as the reference for the
        // right half because both have the same material and light.
        Assert.True(ScreenColor(Width * 3 / 4, 40).g < 0.9f * dryColor.g, $"{dryColor} {ScreenColor(Width * 3 / 4, 40)}");
        // Remove the roof.
        roof.SetActive(false);
        RenderFrame();
        Assert.Equal(ScreenColor(Width * 3 / 4, 40).g, ScreenColor(Width / 4, 40).g, 0.01f);
        // The lake lies at a height of -1, above the top of the terrain at -2 + 0.5 = -1.5. The
        // ground is then under water and must return to its dry color.
        new SceneObject("Lake") { tag = RenderFeatureSSPR.SSPRTagName }
            .transform
            .position = Vector3.down;
        RenderFrame();
        Assert.Equal(dryColor.g, ScreenColor(Width * 3 / 4, 40).g, 0.01f);
    }

    /// <summary>
    /// A second camera must not advance the wind a second time, and the clock stops when its volume is disabled.
    /// </summary>
    [Fact]
    public void WeatherTimeAdvancesOncePerFrame()
    {
        // The second camera renders into its own small texture, so the screen is unaffected while
        // two cameras are processed in each frame.
        AddCamera(default, Vector3.forward).targetTexture = new RenderTexture(16, 16, 24, GraphicsFormat.R8G8B8A8_SRGB);
        setting.isActive.value = weather.isActive.value = water.isActive.value = true;
        weather.windSpeed.Override(0.5f);
        water.waveSpeed.Override(0.2f);
        // The first frame only provides a starting point, so the test does not depend on the value
        // at which the clocks begin.
        RenderFrame(0.25);
        Vector4 initialTime = GetVector(GlobalShaderID.sceneTime);
        RenderFrame(0.25);
        Vector4 finalTime = GetVector(GlobalShaderID.sceneTime);
        // The first component advances by the elapsed 0.25 seconds, regardless of the wind speed
        // of 0.5. The third advances by 0.25 * 0.2 = 0.05, scaled by the wave speed. Counting both
        // cameras would double these steps.
        Assert.Equal(0.25f, finalTime.x - initialTime.x, 4);
        Assert.Equal(0.05f, finalTime.z - initialTime.z, 4);
        water.isActive.value = false;
        RenderFrame(0.25);
        Assert.Equal(finalTime.z, GetVector(GlobalShaderID.sceneTime).z);
    }

    /// <summary>
    /// The direction has a length of 2 to show that it need not be normalized. The sun starts at an
    /// angle of 30 degrees, so pointing straight down proves that the volume turned it.
    /// </summary>
    [Fact]
    public void DaytimeSettingsControlSun()
    {
        Light sun = AddSun(30f, 0f);
        AddBox(new(0f, 0f, 5f), Vector3.one, Color.white);
        setting.isActive.value = true;
        SceneDaytime day = profile.Add<SceneDaytime>();
        day.isActive.value = true;
        day.sunDirection.Override(new(0f, -2f, 0f));
        day.sunIntensity.Override(3f);
        day.emissionBuilding.Override(0.5f);
        RenderFrame();
        Assert.Equal(3f, sun.intensity);
        Assert.Equal(0.5f, GetFloat(GlobalShaderID.emissionBuilding));
        Assert.True(Vector3.Distance(Vector3.down, sun.transform.forward) < 0.001f);
        // A direction of length zero is ignored.
        day.sunDirection.Override(default);
        RenderFrame();
        Assert.True(Vector3.Distance(Vector3.down, sun.transform.forward) < 0.001f);
    }

    /// <summary>
    /// The shadow distance of the scene applies while its volume is active, and does not change the configuration.
    /// </summary>
    [Fact]
    public void SceneSettingLimitsShadowDistance()
    {
        // Read before the first frame, so that the last check would notice if rendering wrote the
        // distance of the volume into the configuration.
        float configuredDistance = config.m_ShadowConfig.maxShadowDistance;
        setting.isActive.value = true;
        setting.shadowDistance.Override(40f);
        RenderFrame();
        Assert.Equal(40f, passes.Graph!.FrameData.shadowData.maxShadowDistance);
        setting.isActive.value = false;
        RenderFrame();
        Assert.Equal(configuredDistance, passes.Graph!.FrameData.shadowData.maxShadowDistance);
        Assert.Equal(configuredDistance, config.m_ShadowConfig.maxShadowDistance);
    }

    /// <summary>
    /// Scenes of the type Detail use the realtime intensity of 0.5 alone. In HDStage, the global
    /// density is a further factor: 0.5 * 0.4 = 0.2.
    /// </summary>
    [Theory]
    [InlineData(SceneType.Detail, 0.5f)]
    [InlineData(SceneType.HDStage, 0.2f)]
    public void SceneSettingControlsShadowStrength(SceneType type, float expected)
    {
        AddSun(30f, 0f);
        AddBox(new(0f, 0f, 5f), Vector3.one, Color.white);
        setting.isActive.value = true;
        setting.sceneType.value = (int)type;
        setting.realtimeShadowIntensity.Override(0.5f);
        setting.globalShadowDensity.Override(0.4f);
        RenderFrame();
        Assert.Equal(expected, GetVector(Shader.PropertyToID("_MainLightShadowParams")).x, 4);
    }

    /// <summary>Adds a box in front of the camera, lit evenly from all sides.</summary>
    static Material AddLitBox(string shader)
    {
        // Replaces the ambient light of the whole scene, not just of the box. A test that needs
        // other ambient light must set it after calling this method.
        SphericalHarmonics light = default;
        (light[0, 0], light[1, 0], light[2, 0]) = (0.4f, 0.4f, 0.4f);
        SceneLighting.ambientProbe = light;
        Material material = new(Shader.Find(shader)!);
        AddBox(new(0f, 0f, 5f), Vector3.one, Color.white).GetComponent<Renderer>()!.sharedMaterial = material;
        return material;
    }

    /// <summary>
    /// A white map brightens the ground by about 10 percent and a black one darkens it by as much.
    /// Without a map, the image must return exactly to its initial brightness.
    /// </summary>
    [Fact]
    public void MacroMapTintsWorldTerrain()
    {
        AddLitBox("Objects/Ground");
        setting.isActive.value = true;
        setting.sceneType.value = (int)SceneType.World;
        float initialBrightness = RenderWithPatch(null);
        Assert.Equal(1.1f, RenderWithPatch(Color.white) / initialBrightness, 0.05f);
        Assert.Equal(0.9f, RenderWithPatch(Color.black) / initialBrightness, 0.05f);
        Assert.Equal(initialBrightness, RenderWithPatch(null));

        // The map has a single pixel, so the tint is the same wherever the ground samples it. For
        // null, the setting is overridden with no map at all, which is the reference for the two
        // ratios.
        float RenderWithPatch(Color? patch)
        {
            var map = new Texture2D(1, 1, GraphicsFormat.R8G8B8A8_UNorm, mipChain: false);
            map.SetPixels([patch ?? default]);
            setting.sceneMacroMap.Override(patch is null ? null : map);
            RenderFrame();
            return ScreenColor().g;
        }
    }

    /// <summary>Characters have a separate intensity of ambient light and a separate reflection cubemap.</summary>
    [Fact]
    public void CharactersHaveSeparateLighting()
    {
        Material characterMaterial = AddLitBox("Objects/Figure");
        // A rough surface keeps reflections weak, so the brightness follows the ambient light and
        // doubles with the intensity of 2.
        characterMaterial.SetFloat("_Smoothness", 0f);
        setting.isActive.value = true;
        RenderFrame();
        float initialBrightness = ScreenColor().g;
        setting.lightProbeIntensityActor.Override(2f);
        RenderFrame();
        Assert.Equal(2f, ScreenColor().g / initialBrightness, 0.2f);

        // A smooth metal has no diffuse reflection, so the pixel now shows the cubemap. The
        // ambient light is gray and would add green, which is why green must stay near 0.
        characterMaterial.SetFloat("_Metallic", 1f);
        characterMaterial.SetFloat("_Smoothness", 1f);
        setting.blendSpecCubemapActor.value = CreateCubemap(Color.red);
        setting.blendSpecCubeWeightActor.value = 1f;
        RenderFrame();
        Assert.InRange(ScreenColor().r, 0.5f, 1f);
        Assert.InRange(ScreenColor().g, 0f, 0.05f);
    }

    /// <summary>A roof shades a character. In scenes of the type HDStage, shadows are weaker on metal and skin.</summary>
    [Theory]
    [InlineData(SceneType.Detail, "", 0f)]
    [InlineData(SceneType.HDStage, "", 0f)]
    [InlineData(SceneType.HDStage, "_Metallic", 0.7f)]
    [InlineData(SceneType.HDStage, "_Skin", 0.4f)]
    [InlineData(SceneType.HDStage, "_Skin", 0.4f, true)]
    public void StageShadowsAreWeakerOnMetalAndSkin(SceneType type, string property, float expected, bool deferred = false)
    {
        // The renderer configuration has to be replaced before the first frame. The deferred case
        // expects the same ratio of 0.4 as the skin case before it.
        if (deferred)
            asset.m_RendererConfigArray = [CopyConfiguration("pipeline/Deferred.json")];
        AddSun(45f, 0f).intensity = 0.5f;
        Material characterMaterial = AddLitBox("Objects/Figure");
        // AddLitBox has set ambient light, which would brighten the shadow. Without it, the sun is
        // the light that remains, and a full shadow gives a ratio of 0.
        SceneLighting.ambientProbe = default;
        // The sun shines down at 45 degrees towards positive z. The ray that hits the front of the
        // box at z = 4.5 crosses the height of 6 at z = -1.5, which the roof covers from -5 to 3.
        SceneObject roof = AddBox(new(0f, 6f, -1f), new(8f, 0.2f, 8f), Color.white);
        if (property != "")
            characterMaterial.SetFloat(property, 1f);
        setting.isActive.value = true;
        setting.sceneType.value = (int)type;
        // A density of 0.3 leaves 1 - 0.3 = 0.7 of the light on metal, and 0.6 leaves 0.4 on skin.
        // The cases without a property set both values too, but must stay fully dark.
        setting.metallicShadowDensity.value = 0.3f;
        setting.skinShadowDensity.value = 0.6f;
        RenderFrame();
        float shadowBrightness = ScreenColor().g;
        roof.SetActive(false);
        RenderFrame();
        Assert.Equal(expected, shadowBrightness / ScreenColor().g, 0.03f);
    }

    [Fact]
    public void DaytimeControlsWindowEmission()
    {
        Material windowMaterial = AddLitBox("Objects/Lit");
        windowMaterial.SetColor("_BaseColor", Color.black);
        windowMaterial.SetColor("_EmissionColor", Color.white);
        windowMaterial.SetFloat("_WindowLight", 1f);
        // The negative angle puts the sun below the horizon, and the base color is black, so
        // emission dominates the pixel.
        AddSun(-45f, 0f);
        setting.isActive.value = true;
        SceneDaytime day = profile.Add<SceneDaytime>();
        day.isActive.value = true;
        // The time of day also changes the ambient light.
        RenderFrame();
        // The second frame supplies the reference, so that the change of ambient light in the
        // first one is not mistaken for emission.
        RenderFrame();
        float initialBrightness = ScreenColor().g;
        day.emissionBuilding.Override(0.5f);
        RenderFrame();
        Assert.Equal(0.5f, ScreenColor().g - initialBrightness, 0.02f);
    }

    /// <summary>Each water setting changes the image, except for the two that control the speed of the waves.</summary>
    [Fact]
    public void WaterSettingsChangeImage()
    {
        // The sun shines towards the camera, from ahead of it over the water.
        AddSun(25f, 180f);
        camera.transform.position = new(0f, 1f, 0f);
        var terrainMap = new Texture2D(2, 1, GraphicsFormat.R8G8B8A8_UNorm);
        terrainMap.SetPixels([new(0f, 0f, 0f, 0.52f), new(0f, 0f, 0f, 0.2f)]);
        terrainMap.Apply();
        Material waterMaterial = new(Shader.Find("Objects/Water")!);
        waterMaterial.SetTexture("_LandMap", terrainMap);
        waterMaterial.SetVector("_LandArea", new(0.2f, 0f, 0f, 0f));
        AddBox(new(2.5f, 0f, 6f), new(5f, 0.1f, 8f), Color.white).GetComponent<Renderer>()!.sharedMaterial = waterMaterial;
        water.isActive.value = true;
        // Values without an override would not reach the renderer, and the loop below changes just
        // the values.
        water.SetAllOverridesTo(true);
        RenderFrame();
        // Changes add up, because no value is restored. Each image is therefore compared with the
        // one directly before it and not with the first.
        foreach (VolumeParameter parameter in water.parameters.Except([water.isActive, water.waterMotion, water.waveSpeed]))
        {
            byte[] before = ScreenCapture.EncodePng(Device.Screen);
            // A parameter of another type would pass through unchanged, so a setting of a new type
            // needs its own case here.
            switch (parameter)
            {
                case ClampedFloatParameter floatParameter:
                    // Multiplying has no effect on a value of 0 or on one that is already at its
                    // upper limit, so the defaults of the water must lie between.
                    floatParameter.value *= 1.5f;
                    break;
                case ColorParameter colorParameter:
                    colorParameter.value = Color.green;
                    break;
                case Vector3Parameter vectorParameter:
                    vectorParameter.value = new(0f, 0.4f, 1f);
                    break;
            }
            RenderFrame();
            // Looks up the field that holds this very parameter object, so that a failure names
            // the setting. Single throws if no field or more than one matches.
            string name = typeof(SceneWater).GetFields().Single(field => field.GetValue(water) == parameter).Name;
            Assert.False(before.AsSpan().SequenceEqual(ScreenCapture.EncodePng(Device.Screen)), name);
        }
    }

    /// <summary>If two volumes contradict each other, the one with the higher priority applies according to its weight.</summary>
    [Fact]
    public void ConflictingVolumesBlendByPriority()
    {
        setting.isActive.value = weather.isActive.value = true;
        weather.precipitation.Override(1f);
        weather.windDirection.Override(Vector2.right);
        Volume other = new SceneObject("Other").AddComponent<Volume>();
        other.priority = 1f;
        SceneWeather dryWeather = other.profile.Add<SceneWeather>();
        dryWeather.isActive.value = true;
        dryWeather.precipitation.Override(0f);
        dryWeather.windDirection.Override(-Vector2.right);
        RenderFrame();
        // At full weight, the volume with priority 1 replaces the values of the other one
        // completely: rain 0 instead of 1, and wind to the left instead of to the right.
        Assert.Equal(0f, GetFloat(GlobalShaderID.sceneRain));
        Assert.Equal(-1f, GetVector(GlobalShaderID.sceneWind).x);
        // With equal weights, the opposite wind directions cancel each other out. Shaders must not divide by the resulting length
        // of zero.
        other.weight = 0.5f;
        SceneSetting skySetting = other.profile.Add<SceneSetting>();
        (skySetting.isActive.value, skySetting.fogType.value) = (true, (int)FogType.Skybox);
        RenderFrame();
        // The fog type is not interpolated, so no other type appears during the transition.
        Assert.Equal((int)FogType.Skybox, VolumeManager.stack.GetComponent<SceneSetting>().fogType.value);
        // Halfway between rain 1 and rain 0. The wind is likewise halfway between 1 and -1.
        Assert.Equal(0.5f, GetFloat(GlobalShaderID.sceneRain));
        Assert.Equal(0f, GetVector(GlobalShaderID.sceneWind).x);
        // Disabling the setting in the stronger volume reduces the remaining value according to the weight of the volume.
        dryWeather.isActive.value = false;
        RenderFrame();
        // The rain is still blended to 0.5, and the weather as a whole now counts only half, which
        // gives 0.5 * 0.5 = 0.25.
        Assert.Equal(0.25f, GetFloat(GlobalShaderID.sceneRain));
    }
}
