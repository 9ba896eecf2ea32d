using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The shadow settings of a camera's frame, and the resulting values for each visible light.</summary>
public sealed class ShadowData
{
    /// <summary>
    /// The settings from which the values of this object are copied. They come from the volumes around the camera or from the
    /// render configuration.
    /// </summary>
    public NBRPShadowConfig settings = new();
    public bool supportsMainLightShadows;
    public int mainLightShadowmapWidth;
    public int mainLightShadowmapHeight;
    public int mainLightShadowCascadesCount;
    public Vector3 mainLightShadowCascadesSplit;
    public float mainLightShadowCascadeBorder;
    public bool supportsAdditionalLightShadows;
    public int additionalLightsShadowmapWidth;
    public int additionalLightsShadowmapHeight;
    public bool supportsSoftShadows;
    public int shadowmapDepthBufferBits;

    /// <summary>The depth bias and normal bias for each visible light, in texels.</summary>
    public readonly List<Vector4> bias = [];

    /// <summary>The side length in pixels of the shadow map tile for each visible light.</summary>
    public readonly List<int> resolution = [];

    /// <summary>
    /// The rendering layers whose objects cast shadows, for each visible light. Only used if light layers are enabled.
    /// </summary>
    public readonly List<uint> casterLayers = [];
    public int maxShadowSlicesCount;
    public float maxShadowDistance;

    /// <summary>The cached shadows of static objects for the main light.</summary>
    public readonly ShadowCache mainLightCache = new();

    /// <summary>The cached shadows of static objects for all other lights.</summary>
    public readonly ShadowCache additionalLightCache = new();

    /// <summary>The lights that have shadows if there is not enough space for all.</summary>
    public readonly LightSlots lightSlots = new();

    /// <summary>The combinations of lights for which warnings about the space have been logged.</summary>
    internal readonly HashSet<AdditionalLightShadow.Configuration> reportedConfigurations = [];

    /// <summary>The state of the main light's cascades if they are updated alternately.</summary>
    public readonly AlternatingCascades alternatingCascades = new();

    /// <summary>
    /// Whether the keyword for the shadows of point and spot lights is enabled. The pass that draws these shadows sets the value.
    /// </summary>
    public bool isKeywordAdditionalLightShadowsEnabled;

    /// <summary>Whether the keyword for soft shadows is enabled. The passes that draw shadow maps set the value.</summary>
    public bool isKeywordSoftShadowsEnabled;
}
