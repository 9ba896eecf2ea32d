/*
 * Provides the strings that identify render passes, so that code checking for a pass can use the
 * same text as the pass itself. The values follow no common pattern: some contain spaces, some end
 * in Pass and others do not, so they cannot be derived from the field names. Changing one affects
 * every comparison with a literal copy of the old text.
 */
namespace NimbraRenderer;

/// <summary>The names of the main render passes. Features use them to check whether a frame contains a pass.</summary>
public static class RenderPassNameConst
{
    public const string PrepareRenderDataPass = "PrepareRenderData";
    public const string ColorGradingPass = "Color Grading";
    public const string MainLightCSMPass = "MainLightCSM";
    public const string MainLightCSMCachePass = "MainLightCSMCache";
    public const string TransparentShadowPass = "TransparentShadow";
    public const string TransparentShadowColorPass = "TransparentShadowColor";
    public const string AdditionalLightShadowPass = "AdditionalLightShadow";
    public const string AdditionalLightShadowCachePass = "AdditionalLightShadowCache";
    public const string FowardOpaquePass = "FowardOpaque";
    public const string FowardTransparentPass = "FowardTransparent";
    public const string DrawSkyBoxPass = "DrawSkyBox";
    public const string GBufferPass = "Draw GBuffer";
    public const string DecalPass = "Draw Decal";
    public const string FogPass = "FogPass";
    public const string LightVolumePass = "Light Volume";
    public const string BloomPass = "Bloom";
    /// <summary>
    /// Differs from DualKawaseBlur below only in its ending, but names another pass.
    /// </summary>
    public const string DualKawaseBloom = "DualKawaseBloom";
    public const string DepthOfFieldPass = "DepthOfField";
    public const string LensFlares = "LensFlares";
    /// <summary>
    /// The value is UberPECombine, so a search for the field's name does not find text that
    /// contains the pass name.
    /// </summary>
    public const string UberPostPass = "UberPECombine";
    public const string FinalBlitPass = "FinalBlit";
    public const string GaussianPass = "GaussianBlur";
    public const string UISRGBConvertBlitPass = "UISRGBConvertBlitPass";
    public const string MotionVectorPass = "MotionVecotrPass";
    public const string DualKawaseBlur = "DualKawaseBlur";
}
