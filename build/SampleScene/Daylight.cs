/*
 * Sets up the outdoor look of a scene in two independent calls. Add creates the sun and one volume
 * profile, fills the profile with post-processing, weather and water settings, and attaches it to
 * the object that also holds the reflection probe and the ambient colors. AddCamera creates the
 * main camera. The water gets its sun direction from the rotation of the light, so the two agree.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;
using SampleScene.Scenery;

namespace SampleScene;

/// <summary>Adds the sun, the sky, the main camera and the post-processing of a scene.</summary>
/// <param name="hazeDensity">The fraction of an object's light that is lost per unit of distance.</param>
sealed class Daylight(SceneBuilder builder, Materials materials, float hazeDensity = 0.0016f)
{
    /// <param name="center">The position of the reflection probe.</param>
    /// <returns>The volume profile of the scene, which scripts can also use in other scenes.</returns>
    public VolumeProfile Add(Vector3 center)
    {
        Light sun = builder.AddRoot("Sun").AddComponent<Light>();
        sun.type = LightType.Directional;
        // Tilts the light 34 degrees below the horizontal. This has to come before AddWeather,
        // which receives the reversed forward direction.
        sun.transform.rotation = Quaternion.Euler(34f, 62f, 0f);
        sun.color = new(1f, 0.92f, 0.78f);
        sun.intensity = 2.3f;
        sun.shadows = LightShadows.Soft;
        // One instance is filled, assigned to the volume and returned, so changes that the caller
        // makes to it also reach this scene.
        VolumeProfile profile = new() { name = "Look" };
        AddPostProcessing(profile);
        AddWeather(profile, -sun.transform.forward);
        SceneObject lookObject = builder.AddRoot("Look");
        lookObject.transform.position = center;
        lookObject.AddComponent<ReflectionProbe>().cullingMask = LayerMask.All;
        lookObject.AddComponent<Volume>().sharedProfile = profile;
        SceneLook look = lookObject.AddComponent<SceneLook>();
        look.sun = sun;
        look.skybox = materials.Sky;
        // The ambient light is bluish and brightest from above, and darkest from the ground.
        look.ambientSky = new(0.58f, 0.7f, 0.88f);
        look.ambientEquator = new(0.6f, 0.6f, 0.58f);
        look.ambientGround = new(0.32f, 0.3f, 0.24f);
        return profile;
    }

    public Camera AddCamera(Vector3 position, Vector3 target)
    {
        SceneObject cameraObject = builder.AddRoot("Main Camera");
        cameraObject.tag = "MainCamera";
        Camera camera = cameraObject.AddComponent<Camera>();
        // The complement of the mask keeps every layer except UI.
        camera.cullingMask = ~LayerMask.GetMask("UI");
        cameraObject.AddComponent<NimbraAdditionalCameraData>();
        cameraObject.transform.position = position;
        // LookAt starts from the current position, so the position is set first.
        cameraObject.transform.LookAt(target);
        return camera;
    }

    void AddPostProcessing(VolumeProfile profile)
    {
        profile.Add<Haze>().density.Override(hazeDensity);
        profile.Add<TAA>().EnableParameter.Override(true);
        GTAO occlusion = profile.Add<GTAO>();
        occlusion.Enable.Override(true);
        occlusion.Intensity.Override(0.9f);
        occlusion.Power.Override(0.3f);
        occlusion.FadeDistance.Override(120f);
        occlusion.FadeRadius.Override(60f);
        Bloom bloom = profile.Add<Bloom>();
        bloom.intensity.Override(0.12f);
        bloom.threshold.Override(0.95f);
        bloom.scatter.Override(0.65f);
        // Warm light and slightly blue shadows that are not completely black.
        profile.Add<Tonemapping>().mode.Override(TonemappingMode.ACES);
        ColorAdjustments colors = profile.Add<ColorAdjustments>();
        colors.postExposure.Override(0.1f);
        colors.contrast.Override(4f);
        colors.saturation.Override(8f);
        SplitToning splitToning = profile.Add<SplitToning>();
        // Both tints stay near middle gray, so the effect is slight: shadows lean to blue with
        // 0.54 against 0.47 for red, highlights to red with 0.53 against 0.46 for blue.
        splitToning.shadows.Override(new(0.47f, 0.5f, 0.54f));
        splitToning.highlights.Override(new(0.53f, 0.505f, 0.46f));
    }

    /// <summary>
    /// The vector toSun points from the scene to the sun, against the direction in which the light
    /// travels.
    /// </summary>
    void AddWeather(VolumeProfile profile, Vector3 toSun)
    {
        SceneSetting scene = profile.Add<SceneSetting>();
        scene.isActive.value = true;
        scene.shadowDistance.value = 200f;
        scene.treeMaximumHeight.value = 9f;
        scene.grassMaximumHeight.value = 0.5f;
        scene.scatterExponent.value = 1f;
        // Brighten the faces of characters that carry a light.
        scene.customSpotRangeActor.value = 5f;
        scene.customSpotColorActor.value = new(0.5f, 0.45f, 0.4f);
        SceneWeather weather = profile.Add<SceneWeather>();
        weather.isActive.value = true;
        // Start the fog behind all visible objects.
        weather.fogDepthStart.Override(10000f);
        weather.windSpeed.Override(0.35f);
        weather.windDirection.Override(new(0.8f, 0.5f));
        // Cover objects with moss.
        weather.sceneObjectCoverColor.Override(new(0.3f, 0.34f, 0.16f));
        weather.sceneObjectCoverRoughness.Override(0.9f);
        weather.m_CloudShadow.Override(true);
        // The cloud shadows use a texture of the sky material, which must therefore provide
        // _CloudMap.
        weather.m_NoiseMap.Override(materials.Sky.GetTexture("_CloudMap"));
        // The two noise layers differ in scale and speed. The second has roughly half the values
        // of the first, so they shift against each other as they move.
        weather.m_NoiseScale0.value = 0.006f;
        weather.m_NoiseSpeed0.value = 0.004f;
        weather.m_NoiseScale1.value = 0.0035f;
        weather.m_NoiseSpeed1.value = 0.002f;
        weather.m_NoiseCover.value = 0.45f;
        weather.m_NoiseSoftness.value = 0.2f;
        weather.m_NoiseOpacity.value = 0.4f;
        SceneWater water = profile.Add<SceneWater>();
        water.isActive.value = true;
        // This comes from the rotation set in Add, so turning the sun there needs no change here.
        water.sunDirection.Override(toSun);
        water.roughness.Override(0.05f);
        water.waterColor.Override(new(0.06f, 0.16f, 0.17f));
        water.shoreColor.Override(new(0.3f, 0.5f, 0.48f));
    }
}
