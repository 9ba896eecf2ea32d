/*
 * Resolves shader property names to integer IDs once, when the class is initialized, so that
 * declaring or binding an input needs no string lookup. A set-up function passes one of these IDs
 * to InputTexture or InputBuffer, which stores it beside the handle in the inputs of the pass; the
 * InputTexture overload without an ID stores None instead. The resolved fields are readonly rather
 * than const because their values exist only at run time, so they cannot serve as case labels or
 * default arguments.
 */
using Engine;

namespace NimbraRenderer;

/// <summary>The IDs of the shader properties to which the inputs of passes are bound.</summary>
public static class InputIDConst
{
    /// <summary>The value for inputs that are not bound to a shader property.</summary>
    public const int None = 0;
    public static readonly int DepthTexture = Shader.PropertyToID("_CameraDepthTexture");
    public static readonly int OpaqueTexture = Shader.PropertyToID("_CameraOpaqueTexture");
    /// <summary>
    /// Refers to _CameraNormalTexture, whereas ShaderPropertyID.NormalTexture refers to
    /// _NormalTexture, so the two IDs are not interchangeable.
    /// </summary>
    public static readonly int NormalTexture = Shader.PropertyToID("_CameraNormalTexture");
    /// <summary>
    /// The DoFullScreenBlit overload that takes an input handle binds it globally under this ID
    /// just before drawing, so its material must sample _SourceTex.
    /// </summary>
    public static readonly int SourceTexture = Shader.PropertyToID("_SourceTex");
    public static readonly int DepthAttachment = Shader.PropertyToID("_CameraDepthAttachment");
    public static readonly int SourceTexLowMip = Shader.PropertyToID("_SourceTexLowMip");
    public static readonly int BloomTexture = Shader.PropertyToID("_Bloom_Texture");
    public static readonly int InternalLut = Shader.PropertyToID("_InternalLut");
    public static readonly int MainShadowMap = Shader.PropertyToID("_MainLightShadowmapTexture");
    public static readonly int TransparentShadowColor = Shader.PropertyToID("_TransparentColorTex");
    public static readonly int AdditionalLightShadowmap = Shader.PropertyToID("_AdditionalLightsShadowmapTexture");
    public static readonly int IsMainLightRealtimeShadow = Shader.PropertyToID("_IsMainLightRealtimeShadow");
    public static readonly int IsAdditionalLightRealtimeShadow = Shader.PropertyToID("_IsAdditionalLightRealtimeShadow");
    /// <summary>
    /// The ID suffix of the four GBuffer entries is part of the shader property name. The graph
    /// names in RTNameConst, such as GBufferAlbedoMaterialFlag, do not have it.
    /// </summary>
    public static readonly int GBufferAlbedoMaterialFlagID = Shader.PropertyToID("GBufferAlbedoMaterialFlagID");
    public static readonly int GBufferDepthOcclusionID = Shader.PropertyToID("GBufferDepthOcclusionID");
    public static readonly int GBufferNormalMetallicSmoothnessID = Shader.PropertyToID("GBufferNormalMetallicSmoothnessID");
    public static readonly int GBufferLightLayerID = Shader.PropertyToID("GBufferLightLayerID");
    public static readonly int TAAHistory = Shader.PropertyToID("TAAHistory");
    public static readonly int TransmittanceLut = Shader.PropertyToID("TransmittanceLutTexture");
    public static readonly int MultiScatteredLuminanceLut = Shader.PropertyToID("MultiScatteredLuminanceLutTexture");
    public static readonly int SkyViewLut = Shader.PropertyToID("SkyViewLutTexture");
    public static readonly int RVTPageTable = Shader.PropertyToID("_PageTable");
    public static readonly int RVTPhysicalTexture0 = Shader.PropertyToID("_PhysicalTexture0");
    public static readonly int RVTPhysicalTexture1 = Shader.PropertyToID("_PhysicalTexture1");
    public static readonly int VirtualHeightPageTable = Shader.PropertyToID("_VirtualHeightPageTable");
    public static readonly int VirtualHeightPhysicalTexture = Shader.PropertyToID("_VirtualHeightPhysicalTexture");
}
