/*
 * Holds the exact strings by which shader variants are switched, so that passes need not repeat
 * the literals. A keyword takes effect only where a shader declares the same spelling, including
 * case and underscores, so a value must change together with the shaders that use it. The single
 * keywords are compile-time constants, which the compiler copies into the code that uses them;
 * another assembly keeps the old text until it is rebuilt. QUALITY is an array instead: index 2,
 * for example, gives NBRP_SHADER_QUALITY_MEDIUM, and its elements stay writable although the field
 * is readonly.
 */
namespace NimbraRenderer;

/// <summary>The global shader keywords that passes enable or disable.</summary>
public static class NBRPShaderKeywords
{
    public const string _NoMainLight = "_NO_MAIN_LIGHT";
    public const string MainLightShadows = "_MAIN_LIGHT_SHADOWS";
    /// <summary>
    /// A keyword of its own, although its text begins with that of MainLightShadows. Enabling one
    /// does not enable the other.
    /// </summary>
    public const string MainLightShadowCascades = "_MAIN_LIGHT_SHADOWS_CASCADE";
    public const string CastingPunctualLightShadow = "_CASTING_PUNCTUAL_LIGHT_SHADOW";
    public const string AdditionalLightsVertex = "_ADDITIONAL_LIGHTS_VERTEX";
    /// <summary>
    /// The value has no suffix for the per-pixel case, unlike _ADDITIONAL_LIGHTS_VERTEX.
    /// </summary>
    public const string AdditionalLightsPixel = "_ADDITIONAL_LIGHTS";
    public const string AdditionalLightShadows = "_ADDITIONAL_LIGHT_SHADOWS";
    public const string ReflectionProbeBoxProjection = "_REFLECTION_PROBE_BOX_PROJECTION";
    public const string ReflectionProbeBlending = "_REFLECTION_PROBE_BLENDING";
    public const string SoftShadows = "_SHADOWS_SOFT";
    public const string MixedLightingSubtractive = "_MIXED_LIGHTING_SUBTRACTIVE";
    /// <summary>
    /// This value and SHADOWS_SHADOWMASK have no leading underscore; adding one for uniformity
    /// would name a different keyword.
    /// </summary>
    public const string LightmapShadowMixing = "LIGHTMAP_SHADOW_MIXING";
    public const string ShadowsShadowMask = "SHADOWS_SHADOWMASK";
    public const string LightLayers = "_LIGHT_LAYERS";
    public const string LightCookies = "_LIGHT_COOKIES";
    public const string LinearToSRGBConversion = "_LINEAR_TO_SRGB_CONVERSION";
    public const string SmaaLow = "_SMAA_PRESET_LOW";
    public const string SmaaMedium = "_SMAA_PRESET_MEDIUM";
    public const string SmaaHigh = "_SMAA_PRESET_HIGH";
    /// <summary>
    /// The four bloom keywords encode two choices, LQ or HQ and with or without dirt, so HQ with
    /// dirt has its own keyword, _BLOOM_HQ_DIRT.
    /// </summary>
    public const string BloomLQ = "_BLOOM_LQ";
    public const string BloomHQ = "_BLOOM_HQ";
    public const string BloomLQDirt = "_BLOOM_LQ_DIRT";
    public const string BloomHQDirt = "_BLOOM_HQ_DIRT";
    public const string UseRGBM = "_USE_RGBM";
    public const string ChromaticAberration = "_CHROMATIC_ABERRATION";
    public const string HDRGrading = "_HDR_GRADING";
    public const string TonemapACES = "_TONEMAP_ACES";
    public const string TonemapNeutral = "_TONEMAP_NEUTRAL";
    public const string TonemapMarmosetAces = "_TONEMAP_MARMOSETACES";
    /// <summary>
    /// The value ends in PREACES, so searching the shaders for the field's name does not find it.
    /// </summary>
    public const string TonemapMarmosetHejl = "_TONEMAP_PREACES";
    public const string Dithering = "_DITHERING";
    public const string ScreenSpaceOcclusion = "_SCREEN_SPACE_OCCLUSION";
    /// <summary>
    /// From here to _ALPHATEST_ON, the field name and the keyword are identical.
    /// </summary>
    public const string _SPOT = "_SPOT";
    public const string _DIRECTIONAL = "_DIRECTIONAL";
    public const string _POINT = "_POINT";
    public const string _DEFERRED_FIRST_LIGHT = "_DEFERRED_FIRST_LIGHT";
    public const string _DEFERRED_MAIN_LIGHT = "_DEFERRED_MAIN_LIGHT";
    public const string _GBUFFER_NORMALS_OCT = "_GBUFFER_NORMALS_OCT";
    public const string _DEFERRED_MIXED_LIGHTING = "_DEFERRED_MIXED_LIGHTING";
    public const string _ALPHATEST_ON = "_ALPHATEST_ON";
    public const string BRIGHTNESS = "_BRIGHTNESS";
    public const string SSPRENANLE = "_SSPRENABLE";

    /// <summary>Enabled for objects that are drawn after full-screen fog, so they must apply the fog themselves.</summary>
    public const string InFog = "IN_FOG";
    public const string UnevenAir = "UNEVEN_AIR";

    /// <summary>
    /// Enabled for objects that are drawn after the full-screen cloud shadows, so they must apply the shadows themselves.
    /// </summary>
    public const string CloudShade = "CLOUD_SHADE";

    /// <summary>The keywords for each <see cref="RenderPathQuality"/>, in the same order.</summary>
    public static readonly string[] QUALITY =
    [
        "NBRP_SHADER_QUALITY_ULTRA",
        "NBRP_SHADER_QUALITY_HIGH",
        "NBRP_SHADER_QUALITY_MEDIUM",
        "NBRP_SHADER_QUALITY_LOW",
    ];
}
