using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The lights of one camera's frame.</summary>
public sealed class LightData
{
    /// <summary>The place of the light that counts as the sun among the visible ones; -1 without one.</summary>
    public int mainLightIndex = -1;

    /// <summary>The visible lights besides the main one.</summary>
    public int additionalLightsCount;

    /// <summary>The most of them that one object gets.</summary>
    public int maxPerObjectAdditionalLightsCount;
    public List<VisibleLight> visibleLights = [];

    /// <summary>The number that the culling results know each visible light by.</summary>
    public readonly List<int> originalIndices = [];
    public bool reflectionProbeBoxProjection;
    public bool reflectionProbeBlending;

    /// <summary>Lights reach only objects with which they share a layer.</summary>
    public bool supportsLightLayers;
    public bool supportsLightCookie;

    /// <summary>A light's place in the lists that shaders have of all lights but the main one; -1 where they end before it.</summary>
    public int AdditionalNumberOf(int visibleLightIndex)
    {
        int number = visibleLightIndex - (mainLightIndex >= 0 && mainLightIndex < visibleLightIndex ? 1 : 0);
        return visibleLightIndex != mainLightIndex && number < DeviceUtils.GetForwardMaxLightCountSupported() ? number : -1;
    }
}
