using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The lights of a camera's frame.</summary>
public sealed class LightData
{
    /// <summary>The index of the main light in <see cref="visibleLights"/>, or -1 if there is none.</summary>
    public int mainLightIndex = -1;

    /// <summary>The number of visible lights, excluding the main light. It is limited to 1000.</summary>
    public int additionalLightsCount;

    /// <summary>The maximum number of additional lights per object.</summary>
    public int maxPerObjectAdditionalLightsCount;
    public List<VisibleLight> visibleLights = [];

    /// <summary>The index of each visible light in the culling results.</summary>
    public readonly List<int> originalIndices = [];
    public bool reflectionProbeBoxProjection;
    public bool reflectionProbeBlending;

    /// <summary>Whether lights only affect objects with which they share a light layer.</summary>
    public bool supportsLightLayers;
    public bool supportsLightCookie;

    /// <summary>
    /// Returns the index of a light in the shader arrays of additional lights, or -1 if it is the main light or exceeds the
    /// arrays.
    /// </summary>
    public int GetAdditionalIndex(int visibleLightIndex)
    {
        int index = visibleLightIndex - (mainLightIndex >= 0 && mainLightIndex < visibleLightIndex ? 1 : 0);
        return visibleLightIndex != mainLightIndex && index < DeviceUtils.GetForwardMaxLightCountSupported() ? index : -1;
    }
}
