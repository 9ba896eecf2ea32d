using Engine;

namespace NimbraRenderer;

[Flags]
public enum LightLayerEnum
{
    Nothing = 0,
    LightLayerDefault = 1,
    LightLayer1 = 2,
    LightLayer2 = 4,
    LightLayer3 = 8,
    LightLayer4 = 16,
    LightLayer5 = 32,
    LightLayer6 = 64,
    LightLayer7 = 128,
    Everything = 255,
}

/// <summary>Additional light settings for this render pipeline. Add this component to the object of the light.</summary>
[ScriptApi]
public sealed class NimbraAdditionalLightData : Component
{
    /// <summary>The resolution tier of lights that specify their shadow resolution themselves.</summary>
    public const int AdditionalLightsShadowResolutionTierCustom = -1;
    public const int AdditionalLightsShadowResolutionTierLow = 0;
    public const int AdditionalLightsShadowResolutionTierMedium = 1;
    public const int AdditionalLightsShadowResolutionTierHigh = 2;
    public const int AdditionalLightsShadowDefaultResolutionTier = AdditionalLightsShadowResolutionTierHigh;
    public const int AdditionalLightsShadowDefaultCustomResolution = 128;
    public const int AdditionalLightsShadowMinimumResolution = 128;

    internal const float DefaultScattering = 4f;

    public int version => 1;

    /// <summary>Gets or sets whether the light uses the shadow biases of the pipeline settings instead of its own.</summary>
    [Stored("m_UsePipelineSettings")]
    public bool usePipelineSettings { get; set; } = true;

    [Stored("m_AdditionalLightsShadowResolutionTier")]
    public int additionalLightsShadowResolutionTier { get; private set; } = AdditionalLightsShadowDefaultResolutionTier;

    /// <summary>
    /// Gets or sets the layers of the objects that the light affects, as <see cref="LightLayerEnum"/> flags. Only used if the
    /// configuration enables light layers.
    /// </summary>
    [Stored("m_LightLayerMask")]
    public int lightLayerMask { get; set; } = (int)LightLayerEnum.LightLayerDefault;

    /// <summary>
    /// Gets or sets whether <see cref="shadowLayerMask"/> determines the shadow casters, instead of <see cref="lightLayerMask"/>.
    /// </summary>
    [Stored("m_CustomShadowLayers")]
    public bool customShadowLayers { get; set; }

    [Stored("m_ShadowLayerMask")]
    public int shadowLayerMask { get; set; } = (int)LightLayerEnum.LightLayerDefault;

    [Stored("m_LightCookieSize")]
    public Vector2 lightCookieSize { get; set; } = Vector2.one;

    [Stored("m_LightCookieOffset")]
    public Vector2 lightCookieOffset { get; set; }

    /// <summary>Gets or sets the strength of the light in volumetric fog.</summary>
    [Stored("m_volumetricScatteringIntensity")]
    public float volumetricScatteringIntensity { get; set; } = DefaultScattering;

    [Stored("m_castVolumetricShadow")]
    public bool castVolumetricShadow { get; set; }

    /// <summary>Gets the layers of the objects that cast shadows. Only used if the configuration enables light layers.</summary>
    internal uint CasterLayers => (uint)(customShadowLayers ? shadowLayerMask : lightLayerMask);
}

public static class LightExtensions
{
    /// <summary>Returns the additional settings of a light. Adds the component if the light has none.</summary>
    public static NimbraAdditionalLightData GetNimbraAdditionalLightData(this Light light) =>
        light.GetOrAddComponent<NimbraAdditionalLightData>();
}
