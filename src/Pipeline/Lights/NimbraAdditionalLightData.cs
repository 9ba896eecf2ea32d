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

/// <summary>What a light says to this pipeline beyond what every light says: a component beside the light.</summary>
[ScriptApi]
public sealed class NimbraAdditionalLightData : Component
{
    /// <summary>The light says itself how large its shadow tile is.</summary>
    public const int AdditionalLightsShadowResolutionTierCustom = -1;
    public const int AdditionalLightsShadowResolutionTierLow = 0;
    public const int AdditionalLightsShadowResolutionTierMedium = 1;
    public const int AdditionalLightsShadowResolutionTierHigh = 2;
    public const int AdditionalLightsShadowDefaultResolutionTier = AdditionalLightsShadowResolutionTierHigh;
    public const int AdditionalLightsShadowDefaultCustomResolution = 128;
    public const int AdditionalLightsShadowMinimumResolution = 128;

    internal const float DefaultScattering = 4f;

    public int version => 1;

    /// <summary>The light takes the shadow biases of the pipeline's settings and not its own.</summary>
    [Stored("m_UsePipelineSettings")]
    public bool usePipelineSettings { get; set; } = true;

    [Stored("m_AdditionalLightsShadowResolutionTier")]
    public int additionalLightsShadowResolutionTier { get; private set; } = AdditionalLightsShadowDefaultResolutionTier;

    /// <summary>Bits of <see cref="LightLayerEnum"/>: the objects that the light reaches, where the configuration asks for that.</summary>
    [Stored("m_LightLayerMask")]
    public int lightLayerMask { get; set; } = (int)LightLayerEnum.LightLayerDefault;

    /// <summary>Others than the objects that the light reaches cast shadows in it: those of <see cref="shadowLayerMask"/>.</summary>
    [Stored("m_CustomShadowLayers")]
    public bool customShadowLayers { get; set; }

    [Stored("m_ShadowLayerMask")]
    public int shadowLayerMask { get; set; } = (int)LightLayerEnum.LightLayerDefault;

    [Stored("m_LightCookieSize")]
    public Vector2 lightCookieSize { get; set; } = Vector2.one;

    [Stored("m_LightCookieOffset")]
    public Vector2 lightCookieOffset { get; set; }

    /// <summary>How bright the air is in the light.</summary>
    [Stored("m_volumetricScatteringIntensity")]
    public float volumetricScatteringIntensity { get; set; } = DefaultScattering;

    [Stored("m_castVolumetricShadow")]
    public bool castVolumetricShadow { get; set; }

    /// <summary>The layers of the objects that cast shadows in the light, where the configuration asks for layers.</summary>
    internal uint CasterLayers => (uint)(customShadowLayers ? shadowLayerMask : lightLayerMask);
}

public static class LightExtensions
{
    /// <summary>The light's own, made when it has none.</summary>
    public static NimbraAdditionalLightData GetNimbraAdditionalLightData(this Light light) =>
        light.GetOrAddComponent<NimbraAdditionalLightData>();
}
