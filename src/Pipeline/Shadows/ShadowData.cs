using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The shadow settings of a camera's frame, and the resulting values for each visible light.</summary>
public sealed class ShadowData
{
    /// <summary>The source of these settings: the volumes around the camera or the render configuration.</summary>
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

    /// <summary>The cached shadows of static objects for this camera.</summary>
    public readonly ShadowCache mainLightCache = new();
    public readonly ShadowCache additionalLightCache = new();

    /// <summary>The lights that have shadows if there is not enough space for all.</summary>
    public readonly LightSlots lightSlots = new();

    /// <summary>The combinations of lights for which warnings about the space have been logged.</summary>
    internal readonly HashSet<AdditionalLightShadow.Configuration> reportedConfigurations = [];

    /// <summary>The state of the main light's cascades if they are updated alternately.</summary>
    public readonly AlternatingCascades alternatingCascades = new();

    /// <summary>Whether the shadow keywords are enabled. The passes that draw the shadow maps set these values.</summary>
    public bool isKeywordAdditionalLightShadowsEnabled;
    public bool isKeywordSoftShadowsEnabled;
}
