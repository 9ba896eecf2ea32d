/*
 * Gives passes a shared vocabulary for finding each other's resources within a frame. A pass hands
 * a name to methods such as InputTexture or OutputBuffer, which ask the resource manager for the
 * handle with that name and resource type, so the code that creates a resource and the code that
 * uses it must agree on the string. These are graph names, not shader properties; the property to
 * which an input is bound is given separately, by an ID such as those in InputIDConst.
 */
namespace NimbraRenderer;

/// <summary>
/// The names of common textures and buffers of the render graph. "BackBuffer" is the camera's render target. "PrePassOut" refers
/// to the output of the preceding effect.
/// </summary>
public static class RTNameConst
{
    public const string BackBuffer = "BackBuffer";
    /// <summary>
    /// In the outputs of a pass, ResourceProxy.PrePassOutProxy stands for this name until
    /// WriteAsPrePassOut puts a texture in its place. Drawing code resolves the proxy through
    /// ReplaceProxy.
    /// </summary>
    public const string PrePassOut = "PrePassOut";
    public const string ColorBuffer = "ColorBuffer";
    public const string DepthBuffer = "DepthBuffer";
    public const string StaticBackgroundBuffer = "StaticBackgroundBuffer";
    public const string GBufferAlbedoMaterialFlag = "GBufferAlbedoMaterialFlag";
    public const string GBufferDepthOcclusion = "GBufferDepthOcclusion";
    public const string GBufferNormalMetallicSmoothness = "GBufferNormalMetallicSmoothness";
    public const string GBufferLightLayer = "GBufferLightLayer";
    public const string OpaqueTexture = "OpaqueTexture";
    public const string DepthTexture = "DepthTexture";
    public const string ColorGrading = "ColorGrading";
    public const string CombineLUT = "CombineLUTs";
    public const string MainLightShadowMap = "MainLightShadowMap";
    public const string MainLightCacheShadowMap = "MainLightCacheShadowMap";
    public const string MainLightTransparentShadowColor = "MainLightTransparentShadowColor";
    public const string MainLightTransparentShadowMap = "MainLightTransparentShadowMap";
    public const string AdditionalLightShadowMap = "AdditionalLightShadowMap";
    public const string AdditionalLightShadowMapCache = "AdditionalLightShadowMapCache";
    public const string BloomFilter = "BloomFilter";
    public const string BloomOutput = "BloomOutput";
    public const string DualKawaseFilter = "DualKawaseBloomFilter";
    public const string SceneColorQuarter = "SceneColorQuarter";
    public const string TAAHistory = "TAAHistory";
    public const string TAAOutput = "TAAOutput";
    public const string GaussianOutput = "GaussianBlurOutput";
    public const string DualKawaseBlurOutput = "DualKawaseBlurOutput";
    /// <summary>
    /// This name and the next two equal shader property names in InputIDConst, but looking up a
    /// texture by name binds nothing. The ID must still be passed to InputTexture.
    /// </summary>
    public const string TransmittanceLut = "TransmittanceLutTexture";
    public const string MultiScatteredLuminanceLut = "MultiScatteredLuminanceLutTexture";
    public const string SkyViewLut = "SkyViewLutTexture";
    public const string SkylightCaptureReflection = "SkylightCaptureReflection";
    public const string SkyIrradianceEnvironmentMap = "SkyIrradianceEnvironmentMap";
    /// <summary>
    /// The value differs from the field name, as does lightShaftOccTerm below, so code must use the
    /// constant or copy the value exactly.
    /// </summary>
    public const string AmbientOcclusionTexture = "_ScreenSpaceOcclusionTexture";
    public const string LightShaftOcclusion = "lightShaftOccTerm";
    public const string NumCulledLightsGrid = "NumCulledLightsGrid";
    public const string CulledLightDataGrid = "CulledLightDataGrid";
    public const string CameraMotionVectorOutput = "CameraMotionVectorOutput";
}
