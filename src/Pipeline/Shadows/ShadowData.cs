using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The shadow settings of one camera's frame, and what each visible light makes of them.</summary>
public sealed class ShadowData
{
    /// <summary>Where the values come from: the volumes around the camera, or its configuration.</summary>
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

    /// <summary>For each visible light: how far its casters are moved away and drawn in, in texels.</summary>
    public readonly List<Vector4> bias = [];

    /// <summary>For each visible light: the side of its shadow tile.</summary>
    public readonly List<int> resolution = [];

    /// <summary>For each visible light: the rendering layers whose objects cast shadows in it, where that is tested.</summary>
    public readonly List<uint> casterLayers = [];
    public int maxShadowSlicesCount;
    public float maxShadowDistance;

    /// <summary>What the camera's frames keep of the shadows of things that stand still.</summary>
    public readonly ShadowCache mainLightCache = new();
    public readonly ShadowCache lampCache = new();

    /// <summary>The lamps that have a shadow, where there is not room for all.</summary>
    public readonly LampPlaces lampPlaces = new();

    /// <summary>What has been said about the room for them.</summary>
    internal readonly HashSet<AdditionalLightShadow.Configuration> reported = [];

    /// <summary>Which cascades of the main light are drawn, where that is not all of them.</summary>
    public readonly CascadesInTurn cascadesInTurn = new();

    /// <summary>Set by the passes that draw the shadow maps.</summary>
    public bool isKeywordAdditionalLightShadowsEnabled;
    public bool isKeywordSoftShadowsEnabled;
}
