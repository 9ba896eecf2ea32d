using Engine;

namespace NimbraRenderer;

/// <summary>The unit in which an editor shows the cascade distances. They are stored as fractions.</summary>
public enum Unit
{
    Metric = 0,
    Percent = 1,
}

/// <summary>The shadow settings of a render configuration, or those of a volume that override them.</summary>
[ScriptApi]
[Stored]
public sealed class NBRPShadowConfig
{
    public bool supportsMainLightShadows = true;

    /// <summary>The width of the shadow map, which all cascades share.</summary>
    public int mainLightShadowmapWidth = 1024;
    public int mainLightShadowmapHeight = 1024;

    /// <summary>The number of cascades, from 1 to 4.</summary>
    public int mainLightShadowCascadesCount = 1;
    public Unit mainLightUnit = Unit.Metric;

    /// <summary>
    /// The end of each cascade except the last as a fraction of the shadow distance. The default value (1, 0, 0) selects the
    /// default split for the number of cascades, for example <see cref="cascade2Split"/>.
    /// </summary>
    public Vector3 mainLightShadowCascadesSplit = new(1f, 0f, 0f);

    /// <summary>
    /// The length of the zone in which shadows fade out, as a fraction of the shadow distance. The zone ends at the shadow
    /// distance.
    /// </summary>
    public float mainLightShadowCascadeBorder;
    public bool supportsAdditionalLightShadows;
    public int additionalLightsShadowmapWidth = 512;
    public int additionalLightsShadowmapHeight = 512;
    public bool supportsSoftShadows = true;
    public int shadowmapDepthBufferBits = 16;
    public float maxShadowDistance = 10f;

    /// <summary>The distance by which shadow casters are moved away from the light, in texels of the shadow map.</summary>
    public float shadowDepthBias;

    /// <summary>The distance by which shadow casters are shrunk along their normals, in texels of the shadow map.</summary>
    public float shadowNormalBias;
    public Vector4 bias = new(1f, 1f, 0f, 0f);
    public List<Vector4> biasArray = [];
    public List<int> resolution = [];
    public bool isKeywordAdditionalLightShadowsEnabled;
    public bool isKeywordSoftShadowsEnabled = true;

    // The default splits for each number of cascades.
    public float cascade2Split = 0.25f;
    public Vector2 cascade3Split = new(0.1f, 0.3f);
    public Vector3 cascade4Split = new(0.067f, 0.2f, 0.467f);

    /// <summary>The maximum total number of shadow map tiles for all lights except the main light.</summary>
    public int maxShadowSlicesCount = 545;
    public int AdditionalLightsDefaultShadowResolutionTierLow = 256;
    public int AdditionalLightsDefaultShadowResolutionTierMedium = 512;
    public int AdditionalLightsDefaultShadowResolutionTierHigh = 1024;

    /// <summary>Returns the side length in pixels of a light's shadow map tile for a resolution tier.</summary>
    public int GetAdditionalLightsShadowResolution(int tier) =>
        tier <= NimbraAdditionalLightData.AdditionalLightsShadowResolutionTierLow ? AdditionalLightsDefaultShadowResolutionTierLow
        : tier < NimbraAdditionalLightData.AdditionalLightsShadowResolutionTierHigh
            ? AdditionalLightsDefaultShadowResolutionTierMedium
        : AdditionalLightsDefaultShadowResolutionTierHigh;
}
