/*
 * Maps shader property names to the integer IDs used to set values, and lists the keyword strings
 * that select variants of the shader. The IDs are resolved when the static fields are initialized,
 * before they are first read, and do not change afterwards. They are assigned at run time, so they
 * are valid only in the running process and must not be stored.
 */
using Engine;

namespace NimbraRenderer;

/// <summary>The IDs of the game's additional properties of the shader PostEffects/Uber.</summary>
static class UberPostShaderID
{
    public static readonly int _WarFogMaskId = Shader.PropertyToID("_WarFogMask");
    public static readonly int _SceneDimensionId = Shader.PropertyToID("_SceneDimension");
    public static readonly int _ColorLId = Shader.PropertyToID("_ColorL");
    public static readonly int _ColorHId = Shader.PropertyToID("_ColorH");
    public static readonly int _NoiseMapId = Shader.PropertyToID("_NoiseMap");
    public static readonly int _FWNoiseParam0Id = Shader.PropertyToID("_FWNoiseParam0");
    public static readonly int _FWNoiseParam1Id = Shader.PropertyToID("_FWNoiseParam1");
    public static readonly int _FWNoiseDriftId = Shader.PropertyToID("_FWNoiseDrift");
    public static readonly int _NoiseParams0 = Shader.PropertyToID("_NoiseParams0");
    public static readonly int _NoiseParams1 = Shader.PropertyToID("_NoiseParams1");
    public static readonly int _NoiseDriftId = Shader.PropertyToID("_NoiseDrift");
    public static readonly int _CloudNoiseMap = Shader.PropertyToID("_CloudNoiseMap");
    public static readonly int _FadeInFogId = Shader.PropertyToID("_FadeInFog");
    public static readonly int _SceneFogId = Shader.PropertyToID("_SceneFog");
    public static readonly int u_Con3 = Shader.PropertyToID("u_Con3");
    public static readonly int u_Sharpness = Shader.PropertyToID("u_Sharpness");
    public static readonly int u_MaxLum = Shader.PropertyToID("u_MaxLum");
    public static readonly int u_MinLum = Shader.PropertyToID("u_MinLum");
    public static readonly int u_Step = Shader.PropertyToID("u_Step");
    public static readonly int u_FsrRCASLimit = Shader.PropertyToID("u_FsrRCASLimit");
    public static readonly int _DebugPathFindingTexId = Shader.PropertyToID("_DebugPathFindingTex");
    public static readonly int _DebugSceneParam = Shader.PropertyToID("_DebugSceneParam");
    public static readonly int _TexExtend = Shader.PropertyToID("_texExtend");
    /// <summary>
    /// The string, not the field name, decides which property is set. Here the two differ: the
    /// field starts with an underscore, the property with "u_".
    /// </summary>
    public static readonly int _UseAlpah = Shader.PropertyToID("u_UseAlpah");
    /// <summary>
    /// The spelling must stay equal to the one in the shader. A name that no shader declares still
    /// gets an ID, so changing it only here would raise no error and the value would have no
    /// effect.
    /// </summary>
    public static readonly int _AlphaIntensityId = Shader.PropertyToID("_Blomm_Alpha_Intenstiy");
    public static readonly int _OriginIntensityId = Shader.PropertyToID("_Blomm_OriginColor_Intenstiy");
}

/// <summary>
/// Keywords are switched by name, so these are strings rather than property IDs.
/// </summary>
static class UberPostKeyWord
{
    public const string FOG_OF_WAR = "FOG_OF_WAR";
    public const string CLOUD_SHADOW = "CLOUD_SHADOW";
    public const string SHARPEN_SIMPLE = "SHARPEN_SIMPLE";

    /// <summary>
    /// Sharpens depending on the local contrast. Without this keyword and <see cref="SHARPEN_SIMPLE"/>, nothing is sharpened.
    /// </summary>
    public const string SHARPEN_RCAS = "SHARPEN_RCAS";
    public const string DEBUG_PATH_FINDING = "DEBUG_PATH_FINDING";
    public const string USE_BLOOM_ALPHA = "USE_BLOOM_ALPHA";
}
