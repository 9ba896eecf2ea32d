/*
 * Determines which shadow settings, distance and strength apply, by reading the current volume
 * stack. Of chooses between the render configuration and this volume, whose parameters
 * GetShadowConfig copies to a plain settings object. DistanceOf takes such settings but lets an
 * active SceneSetting override their distance, while GetStrengthFactor depends on SceneSetting
 * alone. The results are valid only while VolumeManager.stack holds the values for the camera in
 * question.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Volume settings for shadows. While enabled, they replace all shadow settings of the render configuration.</summary>
[ScriptApi]
public sealed class ShadowConfig : NBRPVolumeData
{
    public BoolParameter enable = new(false, true);
    public BoolParameter supportsMainLightShadows = new(true);
    public IntParameter mainLightShadowmapWidth = new(1024);
    public IntParameter mainLightShadowmapHeight = new(1024);
    public IntParameter mainLightShadowCascadesCount = new(1, true);
    public Vector3Parameter mainLightShadowCascadesSplit = new(new(1f, 0f, 0f), true);
    public BoolParameter supportsAdditionalLightShadows = new(true);
    public IntParameter additionalLightsShadowmapWidth = new(512);
    public IntParameter additionalLightsShadowmapHeight = new(512);
    public BoolParameter supportsSoftShadows = new(true);
    /// <summary>
    /// Has no effect on the result of DistanceOf while a SceneSetting is active.
    /// </summary>
    public MinFloatParameter maxShadowDistance = new(10f, 0f);
    public ClampedFloatParameter shadowDepthBias = new(0f, 0f, 10f);
    public ClampedFloatParameter shadowNormalBias = new(0f, 0f, 10f);
    /// <summary>
    /// A map with n cascades has n - 1 split points, hence one number here, two for three cascades
    /// and three for four. GetShadowConfig copies all three settings regardless of
    /// mainLightShadowCascadesCount, so the choice is left to the code that reads them.
    /// </summary>
    public MinFloatParameter cascade2Split = new(0.25f, 0f, true);
    public Vector2Parameter cascade3Split = new(new(0.1f, 0.3f), true);
    public Vector3Parameter cascade4Split = new(new(0.067f, 0.2f, 0.467f), true);
    public IntParameter maxShadowSlicesCount = new(545);
    public IntParameter AdditionalLightsDefaultShadowResolutionTierLow = new(256);
    public IntParameter AdditionalLightsDefaultShadowResolutionTierMedium = new(512);
    public IntParameter AdditionalLightsDefaultShadowResolutionTierHigh = new(1024);

    /// <summary>
    /// Reused to avoid an allocation per call. The next GetShadowConfig call overwrites it, so copy
    /// values that must outlast the current camera.
    /// </summary>
    readonly NBRPShadowConfig shadowConfig = new();

    /// <summary>Returns the shadow settings for the camera that is being rendered.</summary>
    public static NBRPShadowConfig Of(NBRPRenderConfig config)
    {
        ShadowConfig volume = VolumeManager.stack.GetComponent<ShadowConfig>();
        // The two sources are not merged. If a volume sets only enable and the distance, the
        // shadow map width is the default 1024, not the width in the render configuration.
        return volume.IsActive() ? volume.GetShadowConfig() : config.m_ShadowConfig;
    }

    /// <summary>
    /// Returns the shadow distance for the camera that is being rendered. An active <see cref="SceneSetting"/> takes precedence.
    /// </summary>
    public static float DistanceOf(NBRPShadowConfig settings)
    {
        SceneSetting scene = VolumeManager.stack.GetComponent<SceneSetting>();
        return scene.IsActive() ? scene.shadowDistance.value : settings.maxShadowDistance;
    }

    /// <summary>Returns the factor for the shadow strength of the main light, for the camera that is being rendered.</summary>
    internal static float GetStrengthFactor()
    {
        SceneSetting scene = VolumeManager.stack.GetComponent<SceneSetting>();
        if (!scene.IsActive())
            return 1f;
        // The density counts only in scenes of type HDStage. With an intensity of 0.8 and a
        // density of 0.5, the factor is 0.4 there and 0.8 elsewhere.
        float stageFactor = scene.sceneType.value == (int)SceneType.HDStage ? scene.globalShadowDensity.value : 1f;
        return scene.realtimeShadowIntensity.value * stageFactor;
    }

    /// <summary>
    /// Only enable counts. An enabled volume with supportsMainLightShadows set to false stays
    /// active and turns these shadows off, instead of falling back to the render configuration.
    /// </summary>
    public override bool IsActive() => enable.value;

    /// <summary>
    /// Returns the blended settings. The same object is returned each time. Settings that no volume overrides have their default
    /// values.
    /// </summary>
    public NBRPShadowConfig GetShadowConfig()
    {
        // Each setting is copied by hand. A new parameter needs its own line here, or its value
        // never reaches the returned object.
        shadowConfig.supportsMainLightShadows = supportsMainLightShadows.value;
        shadowConfig.mainLightShadowmapWidth = mainLightShadowmapWidth.value;
        shadowConfig.mainLightShadowmapHeight = mainLightShadowmapHeight.value;
        shadowConfig.mainLightShadowCascadesCount = mainLightShadowCascadesCount.value;
        shadowConfig.mainLightShadowCascadesSplit = mainLightShadowCascadesSplit.value;
        shadowConfig.supportsAdditionalLightShadows = supportsAdditionalLightShadows.value;
        shadowConfig.additionalLightsShadowmapWidth = additionalLightsShadowmapWidth.value;
        shadowConfig.additionalLightsShadowmapHeight = additionalLightsShadowmapHeight.value;
        shadowConfig.supportsSoftShadows = supportsSoftShadows.value;
        shadowConfig.maxShadowDistance = maxShadowDistance.value;
        shadowConfig.shadowDepthBias = shadowDepthBias.value;
        shadowConfig.shadowNormalBias = shadowNormalBias.value;
        shadowConfig.cascade2Split = cascade2Split.value;
        shadowConfig.cascade3Split = cascade3Split.value;
        shadowConfig.cascade4Split = cascade4Split.value;
        shadowConfig.maxShadowSlicesCount = maxShadowSlicesCount.value;
        shadowConfig.AdditionalLightsDefaultShadowResolutionTierLow = AdditionalLightsDefaultShadowResolutionTierLow.value;
        shadowConfig.AdditionalLightsDefaultShadowResolutionTierMedium = AdditionalLightsDefaultShadowResolutionTierMedium.value;
        shadowConfig.AdditionalLightsDefaultShadowResolutionTierHigh = AdditionalLightsDefaultShadowResolutionTierHigh.value;
        return shadowConfig;
    }
}
