/*
 * Resolves the names of the light properties to integer IDs once, in static initializers, so that
 * the uploads in NBRPLightUtils need no string lookups. Each string must match the name in the
 * shader block, while the field name may differ from it.
 */
using Engine;

namespace NimbraRenderer;

/// <summary>
/// The IDs of the shader properties of the lights. They correspond to the block in content/shaders/include/Lights.glsl.
/// </summary>
public static class NBRPLightConstantBuffer
{
    public static readonly int _MainLightPosition = Shader.PropertyToID("_MainLightPosition");
    public static readonly int _MainLightColor = Shader.PropertyToID("_MainLightColor");
    public static readonly int _MainLightOcclusionProbesChannel = Shader.PropertyToID("_MainLightOcclusionProbes");
    /// <summary>
    /// A vector whose x is the limit of additional lights per object, not the number uploaded. All
    /// components are 0 when no additional light remains.
    /// </summary>
    public static readonly int _AdditionalLightsCount = Shader.PropertyToID("_AdditionalLightsCount");
    public static readonly int _AdditionalLightsPosition = Shader.PropertyToID("_AdditionalLightsPosition");
    public static readonly int _AdditionalLightsColor = Shader.PropertyToID("_AdditionalLightsColor");
    public static readonly int _AdditionalLightsAttenuation = Shader.PropertyToID("_AdditionalLightsAttenuation");
    public static readonly int _AdditionalLightsSpotDir = Shader.PropertyToID("_AdditionalLightsSpotDir");
    public static readonly int _AdditionalLightOcclusionProbeChannel = Shader.PropertyToID("_AdditionalLightsOcclusionProbes");
    public static readonly int _AdditionalLightsLayerMasks = Shader.PropertyToID("_AdditionalLightsLayerMasks");
}
