using Engine;
using Engine.Rendering;
using NimbraRenderer;
using SampleScene.Places;
using SampleScene.Textures;

namespace SampleScene;

/// <summary>The whole sample scene, in memory.</summary>
sealed class SampleWorld
{
    public readonly Materials Materials = new();
    public readonly Placing Placing = new();

    /// <summary>What is on the other side of the lake, which is a scene of its own.</summary>
    public readonly Placing FarShore = new();

    /// <summary>What the effects on the picture do.</summary>
    public readonly VolumeProfile Look = new() { name = "Look" };

    public SampleWorld()
    {
        new Nature(Placing, Materials).Build();
        new Village(Placing, Materials).Build();
        new FarShore(FarShore, Placing, Materials).Build();
        Surface land = LandMap.Paint(Placing);
        Materials.Show(land);
        new Meadow(Placing, Materials, land).Build();
        AddSun();
        AddCamera();
        DescribeLook();
        DescribeWeather();
        LayMistOnTheLake();
    }

    void DescribeLook()
    {
        Look.Add<Haze>().density.Override(0.0016f);
        Look.Add<TAA>().EnableParameter.Override(true);
        GTAO corners = Look.Add<GTAO>();
        corners.Enable.Override(true);
        corners.Intensity.Override(0.9f);
        corners.Power.Override(0.3f);
        corners.FadeDistance.Override(120f);
        corners.FadeRadius.Override(60f);
        Bloom glow = Look.Add<Bloom>();
        glow.intensity.Override(0.12f);
        glow.threshold.Override(0.95f);
        glow.scatter.Override(0.65f);
        // Warm light, shadows a little towards blue, and not quite black.
        Look.Add<Tonemapping>().mode.Override(TonemappingMode.ACES);
        ColorAdjustments colors = Look.Add<ColorAdjustments>();
        colors.postExposure.Override(0.1f);
        colors.contrast.Override(4f);
        colors.saturation.Override(8f);
        SplitToning tints = Look.Add<SplitToning>();
        tints.shadows.Override(new(0.47f, 0.5f, 0.54f));
        tints.highlights.Override(new(0.53f, 0.505f, 0.46f));
    }

    void DescribeWeather()
    {
        SceneSetting scene = Look.Add<SceneSetting>();
        scene.isActive.value = true;
        scene.shadowDistance.value = 200f;
        scene.treeMaximumHeight.value = 9f;
        scene.grassMaximumHeight.value = 0.5f;
        // A little more light on the faces of those who have a lamp of their own.
        scene.customSpotRangeActor.value = 5f;
        scene.customSpotColorActor.value = new(0.5f, 0.45f, 0.4f);
        SceneWeather weather = Look.Add<SceneWeather>();
        weather.isActive.value = true;
        // Behind everything that is seen.
        weather.fogDepthStart.Override(10000f);
        weather.windSpeed.Override(0.35f);
        weather.windDirection.Override(new(0.8f, 0.5f));
        // Moss.
        weather.sceneObjectCoverColor.Override(new(0.3f, 0.34f, 0.16f));
        weather.sceneObjectCoverRoughness.Override(0.9f);
        weather.m_CloudShadow.Override(true);
        weather.m_NoiseMap.Override(Materials.Sky.GetTexture("_CloudMap"));
        weather.m_NoiseScale0.value = 0.006f;
        weather.m_NoiseSpeed0.value = 0.004f;
        weather.m_NoiseScale1.value = 0.0035f;
        weather.m_NoiseSpeed1.value = 0.002f;
        weather.m_NoiseCover.value = 0.45f;
        weather.m_NoiseSoftness.value = 0.2f;
        weather.m_NoiseOpacity.value = 0.4f;
        SceneWater water = Look.Add<SceneWater>();
        water.isActive.value = true;
        water.roughness.Override(0.05f);
        water.waterColor.Override(new(0.06f, 0.16f, 0.17f));
        water.shoreColor.Override(new(0.3f, 0.5f, 0.48f));
    }

    /// <summary>It is there when the day's script lets fog into the valley.</summary>
    void LayMistOnTheLake()
    {
        LocalVolumetricFog mist = Placing.Root("Mist").AddComponent<LocalVolumetricFog>();
        mist.transform.position = new(Ground.Lake.x, 0f, Ground.Lake.y);
        mist.parameters = new(Color.white, 0.06f)
        {
            size = new(110f, 7f, 110f),
            border = 0.4f,
            noiseTexture = (Texture2D?)Materials.Sky.GetTexture("_CloudMap"),
            noiseScale = 45f,
            noiseFinalMutiplier = 1.5f,
            windDirection = new(0.5f, 0f, 0.3f),
        };
    }

    void AddSun()
    {
        Light sun = Placing.Root("Sun").AddComponent<Light>();
        sun.type = LightType.Directional;
        sun.transform.rotation = Quaternion.Euler(34f, 62f, 0f);
        sun.color = new(1f, 0.92f, 0.78f);
        sun.intensity = 2.3f;
        sun.shadows = LightShadows.Soft;
        SceneObject air = Placing.Root("Look");
        air.transform.position = new(-35f, 4f, -22f);
        air.AddComponent<ReflectionProbe>().cullingMask = LayerMask.All;
        air.AddComponent<Volume>().sharedProfile = Look;
        SceneLook look = air.AddComponent<SceneLook>();
        look.sun = sun;
        look.skybox = Materials.Sky;
        look.ambientSky = new(0.58f, 0.7f, 0.88f);
        look.ambientEquator = new(0.6f, 0.6f, 0.58f);
        look.ambientGround = new(0.32f, 0.3f, 0.24f);
    }

    void AddCamera()
    {
        SceneObject eye = Placing.Root("Main Camera");
        eye.tag = "MainCamera";
        eye.AddComponent<Camera>().cullingMask = ~LayerMask.GetMask("UI");
        eye.AddComponent<NimbraAdditionalCameraData>();
        eye.transform.position = new(-22f, 5.2f, -36f);
        eye.transform.LookAt(new(14f, 5f, 4f));

        // What it sees is drawn over the finished picture: canvases that name no other camera.
        SceneObject ui = Placing.Root("UICamera");
        ui.tag = "UICamera";
        ui.transform.position = new(0f, -1000f, 0f);
        Camera screens = ui.AddComponent<Camera>();
        screens.cullingMask = LayerMask.GetMask("UI");
        screens.orthographic = true;
    }
}
