using Engine;

namespace NimbraRenderer;

/// <summary>What people enter the ends of cascades in: units of the world, or shares. They are stored as shares.</summary>
public enum Unit
{
    Metric = 0,
    Percent = 1,
}

/// <summary>The shadow settings of a render configuration, or those that a volume puts in their place.</summary>
[ScriptApi]
[Stored]
public sealed class NBRPShadowConfig
{
    public bool supportsMainLightShadows = true;

    /// <summary>The cascades share one texture of this size.</summary>
    public int mainLightShadowmapWidth = 1024;
    public int mainLightShadowmapHeight = 1024;

    /// <summary>1 to 4.</summary>
    public int mainLightShadowCascadesCount = 1;
    public Unit mainLightUnit = Unit.Metric;

    /// <summary>Where each cascade ends, as a share of the shadow distance; the last one ends with it.</summary>
    public Vector3 mainLightShadowCascadesSplit = new(1f, 0f, 0f);

    /// <summary>The last share of the shadow distance, over which shadows fade out.</summary>
    public float mainLightShadowCascadeBorder;
    public bool supportsAdditionalLightShadows;
    public int additionalLightsShadowmapWidth = 512;
    public int additionalLightsShadowmapHeight = 512;
    public bool supportsSoftShadows = true;
    public int shadowmapDepthBufferBits = 16;
    public float maxShadowDistance = 10f;

    /// <summary>How far casters are moved away from the light, and drawn in along their normals, in texels of the shadow map.</summary>
    public float shadowDepthBias;
    public float shadowNormalBias;
    public Vector4 bias = new(1f, 1f, 0f, 0f);
    public List<Vector4> biasArray = [];
    public List<int> resolution = [];
    public bool isKeywordAdditionalLightShadowsEnabled;
    public bool isKeywordSoftShadowsEnabled = true;

    // The splits for each number of cascades.
    public float cascade2Split = 0.25f;
    public Vector2 cascade3Split = new(0.1f, 0.3f);
    public Vector3 cascade4Split = new(0.067f, 0.2f, 0.467f);

    /// <summary>The most tiles that all lights but the main one have together.</summary>
    public int maxShadowSlicesCount = 545;
    public int AdditionalLightsDefaultShadowResolutionTierLow = 256;
    public int AdditionalLightsDefaultShadowResolutionTierMedium = 512;
    public int AdditionalLightsDefaultShadowResolutionTierHigh = 1024;

    /// <summary>The side of a light's shadow tile, by the tier that the light asks for.</summary>
    public int GetAdditionalLightsShadowResolution(int tier) =>
        tier <= NimbraAdditionalLightData.AdditionalLightsShadowResolutionTierLow ? AdditionalLightsDefaultShadowResolutionTierLow
        : tier < NimbraAdditionalLightData.AdditionalLightsShadowResolutionTierHigh
            ? AdditionalLightsDefaultShadowResolutionTierMedium
        : AdditionalLightsDefaultShadowResolutionTierHigh;
}
