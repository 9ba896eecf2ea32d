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
    readonly SceneSetting setting;
    readonly SceneWeather weather;
    readonly SceneWater water;

    public SceneSettingTests()
    {
        setting = look.Add<SceneSetting>();
        weather = look.Add<SceneWeather>();
        water = look.Add<SceneWater>();
    }

    static Vector4 Vector(int id) => Globals.Values.Get(id, default(Vector4));

    static float Number(int id) => Globals.Values.Get(id, -1f);

    static void RenderFrame(double seconds)
    {
        Engine.Frame.Run(seconds);
        CameraRendering.RenderFrame();
    }

    [Fact]
    public void WeatherNeedsAScene()
    {
        weather.isActive.value = true;
        weather.precipitation.Override(0.5f);
        weather.windSpeed.Override(1f);
        RenderFrame();
        Assert.Equal(0f, Number(GlobalShaderID.sceneRain));
        setting.isActive.value = true;
        RenderFrame();
        Assert.Equal(0.5f, Number(GlobalShaderID.sceneRain));
        Assert.Equal(0.1089f, Vector(GlobalShaderID.sceneWind).w, 4);
        setting.isActive.value = false;
        RenderFrame();
        Assert.Equal(0f, Number(GlobalShaderID.sceneRain));
    }

    /// <summary>Rain darkens the terrain, but not below a roof or in a lake.</summary>
    [Fact]
    public void WhatLiesUnderTheOpenSkyGetsWet()
    {
        SceneLighting.ambientProbe = new()
        {
            [0, 0] = 0.5f,
            [1, 0] = 0.5f,
            [2, 0] = 0.5f,
        };
        setting.isActive.value = weather.isActive.value = true;
        SceneObject earth = AddBox(new(0f, -2f, 10f), new(40f, 1f, 30f), Color.gray);
        earth.GetComponent<Renderer>()!.sharedMaterial!.SetFloat("_Smoothness", 0f);
        SceneObject roof = AddBox(new(-10f, 20f, 10f), new(20f, 1f, 30f), Color.gray);
        roof.layer = LayerMask.NameToLayer("Scenery");
        RenderFrame();
        Color dry = Seen(Width / 4, 40);
        weather.precipitation.Override(1f);
        RenderFrame();
        Assert.Equal(dry.g, Seen(Width / 4, 40).g, 0.01f);
        Assert.True(Seen(Width * 3 / 4, 40).g < 0.9f * dry.g, $"{dry} {Seen(Width * 3 / 4, 40)}");
        // Remove the roof.
        roof.SetActive(false);
        RenderFrame();
        Assert.Equal(Seen(Width * 3 / 4, 40).g, Seen(Width / 4, 40).g, 0.01f);
        new SceneObject("Lake") { tag = RenderFeatureSSPR.SSPRTagName }
            .transform
            .position = Vector3.down;
        RenderFrame();
        Assert.Equal(dry.g, Seen(Width * 3 / 4, 40).g, 0.01f);
    }

    /// <summary>
    /// A second camera must not advance the wind a second time, and the clock stops when its volume is disabled.
    /// </summary>
    [Fact]
    public void ClocksGoOnOnceAFrame()
    {
        AddCamera(default, Vector3.forward).targetTexture = new RenderTexture(16, 16, 24, GraphicsFormat.R8G8B8A8_SRGB);
        setting.isActive.value = weather.isActive.value = water.isActive.value = true;
        weather.windSpeed.Override(0.5f);
        water.waveSpeed.Override(0.2f);
        RenderFrame(0.25);
        Vector4 before = Vector(GlobalShaderID.sceneTime);
        RenderFrame(0.25);
        Vector4 after = Vector(GlobalShaderID.sceneTime);
        Assert.Equal(0.25f, after.x - before.x, 4);
        Assert.Equal(0.05f, after.z - before.z, 4);
        water.isActive.value = false;
        RenderFrame(0.25);
        Assert.Equal(after.z, Vector(GlobalShaderID.sceneTime).z);
    }

    [Fact]
    public void TheHourMovesTheSun()
    {
        Light sun = AddSun(30f, 0f);
        AddBox(new(0f, 0f, 5f), Vector3.one, Color.white);
        setting.isActive.value = true;
        SceneDaytime day = look.Add<SceneDaytime>();
        day.isActive.value = true;
        day.sunDirection.Override(new(0f, -2f, 0f));
        day.sunIntensity.Override(3f);
        day.emissionBuilding.Override(0.5f);
        RenderFrame();
        Assert.Equal(3f, sun.intensity);
        Assert.Equal(0.5f, Number(GlobalShaderID.emissionBuilding));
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
    public void ShadowsReachAsFarAsTheSceneSays()
    {
        float own = config.m_ShadowConfig.maxShadowDistance;
        setting.isActive.value = true;
        setting.shadowDistance.Override(40f);
        RenderFrame();
        Assert.Equal(40f, passes.Graph!.FrameData.shadowData.maxShadowDistance);
        setting.isActive.value = false;
        RenderFrame();
        Assert.Equal(own, passes.Graph!.FrameData.shadowData.maxShadowDistance);
        Assert.Equal(own, config.m_ShadowConfig.maxShadowDistance);
    }

    [Theory]
    [InlineData(SceneType.Detail, 0.5f)]
    [InlineData(SceneType.HDStage, 0.2f)]
    public void ShadowsAreAsDarkAsTheSceneSays(SceneType type, float expected)
    {
        AddSun(30f, 0f);
        AddBox(new(0f, 0f, 5f), Vector3.one, Color.white);
        setting.isActive.value = true;
        setting.sceneType.value = (int)type;
        setting.realtimeShadowIntensity.Override(0.5f);
        setting.globalShadowDensity.Override(0.4f);
        RenderFrame();
        Assert.Equal(expected, Vector(Shader.PropertyToID("_MainLightShadowParams")).x, 4);
    }

    /// <summary>Adds a box in front of the camera, lit evenly from all sides.</summary>
    static Material AddThing(string shader)
    {
        SphericalHarmonics light = default;
        (light[0, 0], light[1, 0], light[2, 0]) = (0.4f, 0.4f, 0.4f);
        SceneLighting.ambientProbe = light;
        Material material = new(Shader.Find(shader)!);
        AddBox(new(0f, 0f, 5f), Vector3.one, Color.white).GetComponent<Renderer>()!.sharedMaterial = material;
        return material;
    }

    [Fact]
    public void AWideLandHasPatches()
    {
        AddThing("Objects/Ground");
        setting.isActive.value = true;
        setting.sceneType.value = (int)SceneType.World;
        float plain = LandWith(null);
        Assert.Equal(1.1f, LandWith(Color.white) / plain, 0.05f);
        Assert.Equal(0.9f, LandWith(Color.black) / plain, 0.05f);
        Assert.Equal(plain, LandWith(null));

        float LandWith(Color? patch)
        {
            var map = new Texture2D(1, 1, GraphicsFormat.R8G8B8A8_UNorm, mipChain: false);
            map.SetPixels([patch ?? default]);
            setting.sceneMacroMap.Override(patch is null ? null : map);
            RenderFrame();
            return Seen().g;
        }
    }

    /// <summary>Characters have a separate intensity of ambient light and a separate reflection cubemap.</summary>
    [Fact]
    public void FiguresHaveALookOfTheirOwn()
    {
        Material skin = AddThing("Objects/Figure");
        skin.SetFloat("_Smoothness", 0f);
        setting.isActive.value = true;
        RenderFrame();
        float before = Seen().g;
        setting.lightProbeIntensityActor.Override(2f);
        RenderFrame();
        Assert.Equal(2f, Seen().g / before, 0.2f);

        skin.SetFloat("_Metallic", 1f);
        skin.SetFloat("_Smoothness", 1f);
        setting.blendSpecCubemapActor.value = CubeOf(Color.red);
        setting.blendSpecCubeWeightActor.value = 1f;
        RenderFrame();
        Assert.InRange(Seen().r, 0.5f, 1f);
        Assert.InRange(Seen().g, 0f, 0.05f);
    }

    /// <summary>A roof shades a character. In scenes of the type HDStage, shadows are weaker on metal and skin.</summary>
    [Theory]
    [InlineData(SceneType.Detail, "", 0f)]
    [InlineData(SceneType.HDStage, "", 0f)]
    [InlineData(SceneType.HDStage, "_Metallic", 0.7f)]
    [InlineData(SceneType.HDStage, "_Skin", 0.4f)]
    [InlineData(SceneType.HDStage, "_Skin", 0.4f, true)]
    public void AStageHasFainterShadowsOnFigures(SceneType type, string kind, float expected, bool deferred = false)
    {
        if (deferred)
            asset.m_RendererConfigArray = [CopyOf("pipeline/Deferred.json")];
        AddSun(45f, 0f).intensity = 0.5f;
        Material figure = AddThing("Objects/Figure");
        SceneLighting.ambientProbe = default;
        SceneObject roof = AddBox(new(0f, 6f, -1f), new(8f, 0.2f, 8f), Color.white);
        if (kind != "")
            figure.SetFloat(kind, 1f);
        setting.isActive.value = true;
        setting.sceneType.value = (int)type;
        setting.metallicShadowDensity.value = 0.3f;
        setting.skinShadowDensity.value = 0.6f;
        RenderFrame();
        float inShadow = Seen().g;
        roof.SetActive(false);
        RenderFrame();
        Assert.Equal(expected, inShadow / Seen().g, 0.03f);
    }

    [Fact]
    public void WindowsShineWhenTheHourSaysSo()
    {
        Material window = AddThing("Objects/Lit");
        window.SetColor("_BaseColor", Color.black);
        window.SetColor("_EmissionColor", Color.white);
        window.SetFloat("_WindowLight", 1f);
        AddSun(-45f, 0f);
        setting.isActive.value = true;
        SceneDaytime day = look.Add<SceneDaytime>();
        day.isActive.value = true;
        // The time of day also changes the ambient light.
        RenderFrame();
        RenderFrame();
        float dark = Seen().g;
        day.emissionBuilding.Override(0.5f);
        RenderFrame();
        Assert.Equal(0.5f, Seen().g - dark, 0.02f);
    }

    /// <summary>Each water setting changes the image, except for the two that control the speed of the waves.</summary>
    [Fact]
    public void EverySettingOfWaterIsSeen()
    {
        AddSun(25f, 180f);
        camera.transform.position = new(0f, 1f, 0f);
        var land = new Texture2D(2, 1, GraphicsFormat.R8G8B8A8_UNorm);
        land.SetPixels([new(0f, 0f, 0f, 0.52f), new(0f, 0f, 0f, 0.2f)]);
        land.Apply();
        Material lake = new(Shader.Find("Objects/Water")!);
        lake.SetTexture("_LandMap", land);
        lake.SetVector("_LandArea", new(0.2f, 0f, 0f, 0f));
        AddBox(new(2.5f, 0f, 6f), new(5f, 0.1f, 8f), Color.white).GetComponent<Renderer>()!.sharedMaterial = lake;
        water.isActive.value = true;
        water.SetAllOverridesTo(true);
        RenderFrame();
        foreach (VolumeParameter setting in water.parameters.Except([water.isActive, water.waterMotion, water.waveSpeed]))
        {
            byte[] before = ScreenCapture.Picture(Device.Screen);
            switch (setting)
            {
                case ClampedFloatParameter number:
                    number.value *= 1.5f;
                    break;
                case ColorParameter color:
                    color.value = Color.green;
                    break;
                case Vector3Parameter way:
                    way.value = new(0f, 0.4f, 1f);
                    break;
            }
            RenderFrame();
            string name = typeof(SceneWater).GetFields().Single(field => field.GetValue(water) == setting).Name;
            Assert.False(before.AsSpan().SequenceEqual(ScreenCapture.Picture(Device.Screen)), name);
        }
    }

    /// <summary>If two volumes contradict each other, the one with the higher priority applies according to its weight.</summary>
    [Fact]
    public void ContradictingVolumesAreSettledByPriority()
    {
        setting.isActive.value = weather.isActive.value = true;
        weather.precipitation.Override(1f);
        weather.windDirection.Override(Vector2.right);
        Volume other = new SceneObject("Other").AddComponent<Volume>();
        other.priority = 1f;
        SceneWeather dry = other.profile.Add<SceneWeather>();
        dry.isActive.value = true;
        dry.precipitation.Override(0f);
        dry.windDirection.Override(-Vector2.right);
        RenderFrame();
        Assert.Equal(0f, Number(GlobalShaderID.sceneRain));
        Assert.Equal(-1f, Vector(GlobalShaderID.sceneWind).x);
        // With equal weights, the opposite wind directions cancel each other out. Shaders must not divide by the resulting length
        // of zero.
        other.weight = 0.5f;
        SceneSetting sky = other.profile.Add<SceneSetting>();
        (sky.isActive.value, sky.fogType.value) = (true, (int)FogType.Skybox);
        RenderFrame();
        // The fog type is not interpolated, so no other type appears during the transition.
        Assert.Equal((int)FogType.Skybox, VolumeManager.stack.GetComponent<SceneSetting>().fogType.value);
        Assert.Equal(0.5f, Number(GlobalShaderID.sceneRain));
        Assert.Equal(0f, Vector(GlobalShaderID.sceneWind).x);
        // Disabling the setting in the stronger volume reduces the remaining value according to the weight of the volume.
        dry.isActive.value = false;
        RenderFrame();
        Assert.Equal(0.25f, Number(GlobalShaderID.sceneRain));
    }
}
