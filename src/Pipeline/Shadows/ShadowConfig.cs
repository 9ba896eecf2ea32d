using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Lets a volume put shadow settings of its own in the place of the configuration's, all of them together.</summary>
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
    public MinFloatParameter maxShadowDistance = new(10f, 0f);
    public ClampedFloatParameter shadowDepthBias = new(0f, 0f, 10f);
    public ClampedFloatParameter shadowNormalBias = new(0f, 0f, 10f);
    public MinFloatParameter cascade2Split = new(0.25f, 0f, true);
    public Vector2Parameter cascade3Split = new(new(0.1f, 0.3f), true);
    public Vector3Parameter cascade4Split = new(new(0.067f, 0.2f, 0.467f), true);
    public IntParameter maxShadowSlicesCount = new(545);
    public IntParameter AdditionalLightsDefaultShadowResolutionTierLow = new(256);
    public IntParameter AdditionalLightsDefaultShadowResolutionTierMedium = new(512);
    public IntParameter AdditionalLightsDefaultShadowResolutionTierHigh = new(1024);

    readonly NBRPShadowConfig shadowConfig = new();

    /// <summary>The settings that hold for the camera whose frame is being made.</summary>
    public static NBRPShadowConfig Of(NBRPRenderConfig config)
    {
        ShadowConfig volume = VolumeManager.stack.GetComponent<ShadowConfig>();
        return volume.IsActive() ? volume.GetShadowConfig() : config.m_ShadowConfig;
    }

    /// <summary>How far shadows reach for that camera: an active <see cref="SceneSetting"/> has the last word.</summary>
    public static float DistanceOf(NBRPShadowConfig settings)
    {
        SceneSetting scene = VolumeManager.stack.GetComponent<SceneSetting>();
        return scene.IsActive() ? scene.shadowDistance.value : settings.maxShadowDistance;
    }

    /// <summary>How dark shadows in the main light are for that camera, as a share of what the light says.</summary>
    internal static float StrengthInScene()
    {
        SceneSetting scene = VolumeManager.stack.GetComponent<SceneSetting>();
        if (!scene.IsActive())
            return 1f;
        float onStage = scene.sceneType.value == (int)SceneType.HDStage ? scene.globalShadowDensity.value : 1f;
        return scene.realtimeShadowIntensity.value * onStage;
    }

    public override bool IsActive() => enable.value;

    /// <summary>The blended values. It is the same object every time; what volumes do not set keeps its default.</summary>
    public NBRPShadowConfig GetShadowConfig()
    {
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
