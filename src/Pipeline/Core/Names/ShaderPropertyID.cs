/*
 * Collects the integer IDs through which matrices, time values, textures and effect parameters are
 * addressed in shaders. The IDs come from three sources: the engine's BuiltinProperties,
 * Shader.PropertyToID with an explicit string, and FromMemberName, which uses the name of the
 * field itself. They are resolved when the class is initialized and do not change afterwards, so
 * code that sets properties each frame does no string lookup. An ID only names a property; the
 * value is set elsewhere. InputIDConst is the counterpart for the inputs that passes declare, and
 * a few properties appear in both classes.
 */
using System.Runtime.CompilerServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The IDs of the shader properties that the pipeline and its features set.</summary>
public static class ShaderPropertyID
{
    // The camera and light properties of the engine's built-in shaders.
    public static readonly int ambientEquatorColor = BuiltinProperties.AmbientEquatorColor;
    /// <summary>
    /// The fields of this group copy IDs that the engine already provides, so no property name is
    /// spelled out here and the shader-side names cannot be read from this code.
    /// </summary>
    public static readonly int ambientGroundColor = BuiltinProperties.AmbientGroundColor;
    public static readonly int deltaTime = BuiltinProperties.DeltaTime;
    public static readonly int orthoParams = BuiltinProperties.OrthoParams;
    public static readonly int viewMatrix = BuiltinProperties.ViewMatrix;
    public static readonly int projectionMatrix = BuiltinProperties.ProjectionMatrix;
    public static readonly int prevViewMatrix = BuiltinProperties.PreviousViewMatrix;
    public static readonly int prevProjectionMatrix = BuiltinProperties.PreviousProjectionMatrix;
    public static readonly int prevViewAndProjectionMatrix = BuiltinProperties.PreviousViewProjectionMatrix;
    public static readonly int inverseViewMatrix = BuiltinProperties.InverseViewMatrix;
    public static readonly int inverseProjectionMatrix = BuiltinProperties.InverseProjectionMatrix;
    public static readonly int inverseViewAndProjectionMatrix = BuiltinProperties.InverseViewProjectionMatrix;
    /// <summary>
    /// Taken from a different engine entry than projectionMatrix above, so check which of the two a
    /// shader reads before replacing one with the other.
    /// </summary>
    public static readonly int cameraProjectionMatrix = BuiltinProperties.CameraProjectionMatrix;
    public static readonly int worldToCameraMatrix = BuiltinProperties.WorldToCameraMatrix;
    public static readonly int cameraToWorldMatrix = BuiltinProperties.CameraToWorldMatrix;

    // The camera matrices of this pipeline.
    public static readonly int nbrpVP = Shader.PropertyToID("nbrp_MatrixVP");
    /// <summary>
    /// Has a property of its own beside nbrp_MatrixVP. Setting one of them leaves the other
    /// unchanged, so both must be set where shaders read both.
    /// </summary>
    public static readonly int nbrpNoJitterVP = Shader.PropertyToID("nbrp_MatrixNoJitterVP");
    public static readonly int nbrpInverseVP = Shader.PropertyToID("nbrp_MatrixInvVP");
    public static readonly int nbrpProjection = Shader.PropertyToID("nbrp_MatrixP");
    public static readonly int nbrpInverseProjection = Shader.PropertyToID("nbrp_MatrixInvP");
    public static readonly int nbrpInverseView = Shader.PropertyToID("nbrp_MatrixInvV");
    public static readonly int nbrpView = Shader.PropertyToID("nbrp_MatrixV");
    /// <summary>
    /// Separate from prevViewAndProjectionMatrix, which addresses the engine's property. Shaders
    /// that read nbrp_MatrixPreVP do not see a value set through that ID.
    /// </summary>
    public static readonly int nbrpPreVP = Shader.PropertyToID("nbrp_MatrixPreVP");

    /// <summary>
    /// Needs the explicit string because the field name ends in Channel and the property name does
    /// not. FromMemberName would resolve a different property here.
    /// </summary>
    public static readonly int _MainLightOcclusionProbesChannel = Shader.PropertyToID("_MainLightOcclusionProbes");
    public static readonly int glossyEnvironmentColor = Shader.PropertyToID("_GlossyEnvironmentColor");
    public static readonly int time = Shader.PropertyToID("_Time");
    public static readonly int sinTime = Shader.PropertyToID("_SinTime");
    public static readonly int cosTime = Shader.PropertyToID("_CosTime");
    public static readonly int unscaleTime = Shader.PropertyToID("_UnscaleTime");
    public static readonly int timeParameters = Shader.PropertyToID("_TimeParameters");
    public static readonly int scaledScreenParams = Shader.PropertyToID("_ScaledScreenParams");
    /// <summary>
    /// The only entry of this group that is taken from BuiltinProperties instead of being resolved
    /// from a string.
    /// </summary>
    public static readonly int worldSpaceCameraPos = BuiltinProperties.CameraPosition;
    public static readonly int screenParams = Shader.PropertyToID("_ScreenParams");
    public static readonly int projectionParams = Shader.PropertyToID("_ProjectionParams");
    public static readonly int zBufferParams = Shader.PropertyToID("_ZBufferParams");
    public static readonly int screenSize = Shader.PropertyToID("_ScreenSize");
    public static readonly int scaleBiasRt = Shader.PropertyToID("_ScaleBiasRt");
    /// <summary>
    /// Refers to _NormalTexture, not to the _CameraNormalTexture of InputIDConst.NormalTexture,
    /// despite the equal field names.
    /// </summary>
    public static readonly int NormalTexture = Shader.PropertyToID("_NormalTexture");
    public static readonly int BlueNoise = Shader.PropertyToID("_BlueNoise");
    public static readonly int TemporyCurr = Shader.PropertyToID("_TemporyCurr");
    public static readonly int TemporyPrev = Shader.PropertyToID("_TemporyPrev");

    // The properties whose field name equals the property name.
    public static readonly int _MainLightPosition = FromMemberName();
    public static readonly int _MainLightColor = FromMemberName();
    public static readonly int _ScreenToWorld = FromMemberName();
    public static readonly int _StencilRef = FromMemberName();
    public static readonly int _StencilReadMask = FromMemberName();
    public static readonly int _StencilWriteMask = FromMemberName();
    public static readonly int _MainLightLayerMask = FromMemberName();
    public static readonly int _LightDirection = FromMemberName();
    public static readonly int _LightLayerMask = FromMemberName();
    public static readonly int _FullCoCTexture = FromMemberName();
    public static readonly int _DofTexture = FromMemberName();
    public static readonly int _CoCParams = FromMemberName();
    public static readonly int _BokehKernel = FromMemberName();
    public static readonly int _BokehConstants = FromMemberName();
    public static readonly int _Metrics = FromMemberName();
    public static readonly int _AreaTexture = FromMemberName();
    public static readonly int _SearchTexture = FromMemberName();
    public static readonly int _BlendTexture = FromMemberName();
    public static readonly int _ColorTexture = FromMemberName();
    public static readonly int _Params = FromMemberName();
    public static readonly int _BlommOffset = FromMemberName();
    /// <summary>
    /// This property, _Bloom_Texture and _InternalLut are also resolved in InputIDConst. Equal
    /// names yield equal IDs, so binding a texture as a pass input and setting it through this
    /// class address the same property, and a later global binding replaces the earlier one.
    /// </summary>
    public static readonly int _SourceTexLowMip = FromMemberName();
    public static readonly int _Bloom_Params = FromMemberName();
    public static readonly int _Bloom_RGBM = FromMemberName();
    public static readonly int _Bloom_Texture = FromMemberName();
    public static readonly int _LensDirt_Texture = FromMemberName();
    public static readonly int _LensDirt_Params = FromMemberName();
    public static readonly int _LensDirt_Intensity = FromMemberName();
    public static readonly int _Chroma_Params = FromMemberName();
    public static readonly int _Vignette_Params1 = FromMemberName();
    public static readonly int _Vignette_Params2 = FromMemberName();
    public static readonly int _Lut_Params = FromMemberName();
    public static readonly int _InternalLut = FromMemberName();
    public static readonly int _UserLut = FromMemberName();
    public static readonly int _DownSampleScaleFactor = FromMemberName();
    public static readonly int _DownSampleValue = FromMemberName();
    public static readonly int _Brightness = FromMemberName();
    public static readonly int _AmbientOcclusionParam = FromMemberName();
    public static readonly int _Reprojection = FromMemberName();
    public static readonly int _Jitter = FromMemberName();

    /// <summary>
    /// The compiler fills in the omitted argument with the name of the calling member, which in a
    /// field initializer is the field. For example, _MainLightColor = FromMemberName() becomes
    /// Shader.PropertyToID("_MainLightColor"). Renaming such a field therefore changes the property
    /// it addresses without a compile error, and the shaders must be renamed with it. Call this
    /// directly from the initializer: a call inside a helper method would pass the name of that
    /// method instead.
    /// </summary>
    static int FromMemberName([CallerMemberName] string name = "") => Shader.PropertyToID(name);
}
