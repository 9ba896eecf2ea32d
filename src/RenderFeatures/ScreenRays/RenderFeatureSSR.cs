/*
 * Adds one render pass that draws reflections with four material passes and blends them into the
 * color buffer. AddRenderPasses first stores the resolution factor in a field, which SetUp uses
 * for the texture sizes and Render for the shader parameters. Render traces the rays, looks up the
 * colors at the hits, blends them with the history of earlier frames and combines the result with
 * the frame. The blended image is copied to a persistent texture, which serves as the history in
 * the next frame.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Screen-space reflections (SSR): for each pixel of the G-buffer, a ray searches the frame for the reflected surface. Averaging
/// over many frames provides the different reflection directions of rough surfaces.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureSSR : RenderFeatureVolumeBase<SSR>
{
    public const string m_PassName = "SSR";
    public const string m_SSROutput = "SSRResult";
    /// <summary>
    /// This and the following names identify textures in the render graph. They are not the names
    /// under which shaders read them, which are in SSRConst.
    /// </summary>
    public const string SSRRayCast = "SSRRayCast";
    public const string SSRResolve = "SSRResolve";
    public const string SSRTempory = "SSRTempory";
    const string HistoryName = "SSRHistory";

    readonly SetUpFunc<SSRData> setUp;
    readonly RenderFunc<SSRData> render;

    /// <summary>
    /// The material with four passes: ray tracing, reading the colors, temporal filter, and adding the result to the frame.
    /// </summary>
    public Material? m_mat;

    /// <summary>The lookup table of the reflectance by roughness and view angle.</summary>
    public Texture? m_preIntegrateFG;
    public Texture? m_blueNoise;

    /// <summary>
    /// Derived from the quality setting whenever passes are added, so a value assigned from outside
    /// is overwritten.
    /// </summary>
    [NotStored]
    public float m_FilterDownSample = 1f;

    /// <summary>
    /// The delegates are created once, so that adding the pass in each frame does not allocate new
    /// ones.
    /// </summary>
    public RenderFeatureSSR() => (setUp, render) = (SetUp, Render);

    /// <summary>
    /// Render uses the material without a null check and relies on this condition.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && m_mat.Exists();

    /// <summary>Returns the size of the effect's textures as a fraction of the camera's size.</summary>
    public float GetFilterDownSample() => volumeData.ResolveQuality.value == SSRQuality.Full ? 1f : 0.5f;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        // This must precede the pass, because SetUp and Render read the field instead of the
        // setting and have to agree on one value.
        m_FilterDownSample = GetFilterDownSample();
        if (ScreenRays.IsSupported(graph))
            graph.AddRenderPass(m_PassName, InjectPoint.RenderSSRT, setUp, render);
    }

    void SetUp(PassSetUpContext ctx, ref SSRData data)
    {
        // The returned handles are dropped, because Render does not bind these textures itself.
        // The call is still needed to declare them as inputs of the pass.
        ScreenRays.DeclareInputs(ctx);
        LightingInputs.DeclareSkylight(ctx);
        data.albedo = ctx.pass.InputTexture(RTNameConst.GBufferAlbedoMaterialFlag);
        CameraData camera = ctx.graph.FrameData.cameraData;
        // The alpha channel stores the confidence of each reflection.
        TextureDesc textureDesc = NBRPRenderUtils.GetDescription(camera, GraphicsFormat.R16G16B16A16_SFloat, m_FilterDownSample);
        data.rayCast = CreateInternal(SSRRayCast, textureDesc);
        data.resolveColor = CreateInternal(SSRResolve, textureDesc);
        data.temporyAA = CreateInternal(SSRTempory, textureDesc);
        // The history shares the description of temporyAA, because CopyTexture needs matching
        // sizes and formats.
        data.history = ctx.graph.CreatePersistentTexture(HistoryName, textureDesc, out data.isFirst);
        ctx.pass.OutputTexture(data.history);
        data.sceneColor = ctx.pass.OutputTexture(RTNameConst.ColorBuffer, NBRPTextureUsage.Uniform);

        ResourceProxy CreateInternal(string name, in TextureDesc desc) => ctx.graph.CreateInternalTexture(name, desc, ctx.pass);
    }

    void Render(PassRenderContext ctx, ref SSRData data)
    {
        SSR settings = volumeData;
        Material material = m_mat!;
        LightingInputs.SetSkylightKeyword(ctx);
        ScreenRays.SetMaterialProperties(ctx, material, m_FilterDownSample);
        // The last argument turns off the history in the frame in which its texture is created, as
        // it then holds no earlier result.
        ScreenRays.SetFilter(
            material,
            settings.TemporaryFilterClipBoxTolerance.value,
            settings.TemporaryFilterHistoryWeight.value,
            settings.TemporaryFilterPixelMotionSpeedMultier.value,
            !data.isFirst
        );
        material.SetTexture(SSRConst.SSRPreintegrateGF, m_preIntegrateFG);
        material.SetTexture(SSRConst.SSRBlueNoise, m_blueNoise);
        material.SetFloat(SSRConst.SSRFilterDownsample, m_FilterDownSample);
        material.SetFloat(SSRConst.FadeDistance, settings.FadeDistance.value);
        // Intensity and blend factor are passed separately, so the shader does the weighting. The
        // blend factor lets the effect fade with the volume.
        material.SetFloat(SSRConst.SSRIntensity, settings.Intensity.value);
        material.SetFloat(SSRConst.SSRBlendFactor, settings.Enable.blendFactor);
        material.SetFloat(SSRConst.SSRBRDFBias, 0.5f);

        NBRPRenderPass pass = ctx.pass;
        pass.DoFullScreenBlit(ctx, material, 0, data.rayCast, pass.GetParam());
        // Turns the hits of the ray tracing into colors, so it needs the finished output of pass
        // 0.
        pass.DoFullScreenBlit(ctx, material, 1, data.resolveColor, pass.GetParam().Add(SSRConst.SSRRayCast, data.rayCast));
        pass.DoFullScreenBlit(
            ctx,
            material,
            2,
            data.temporyAA,
            pass.GetParam().Add(ShaderPropertyID.TemporyCurr, data.resolveColor).Add(ShaderPropertyID.TemporyPrev, data.history)
        );
        // The copy must follow the temporal filter, which still samples the old history, and it
        // provides the input for the next frame. The filter cannot draw into the texture that it
        // reads.
        ctx.cmd.CopyTexture(pass.GetGraphicIdentier(data.temporyAA), pass.GetGraphicIdentier(data.history));
        // Loads the existing color buffer first, because the reflections are added to the frame
        // and must not replace it.
        pass.DoFullScreenBlit(
            ctx,
            material,
            3,
            data.sceneColor,
            pass.GetParam().Add(SSRConst.SSRCombineInput, data.temporyAA).Add(SSRConst.SSRAbedo, data.albedo),
            needLoadRT: true
        );
    }

    /// <summary>
    /// Filled by SetUp and read by Render. The handles stand for graph resources, which CopyTexture
    /// needs resolved by GetGraphicIdentier.
    /// </summary>
    struct SSRData
    {
        public ResourceProxy rayCast;
        public ResourceProxy resolveColor;
        public ResourceProxy sceneColor;
        public ResourceProxy albedo;
        public ResourceProxy history;
        public ResourceProxy temporyAA;
        public bool isFirst;
    }

    static class SSRConst
    {
        /// <summary>
        /// Within this class, the name means a shader property ID. The constant of the same name in
        /// the enclosing class is the name of the graph texture that is bound to it.
        /// </summary>
        public static readonly int SSRRayCast = Shader.PropertyToID("_RaycastTexture");
        public static readonly int SSRPreintegrateGF = Shader.PropertyToID("_SSRFG");
        public static readonly int SSRCombineInput = Shader.PropertyToID("_SSRCombineInput");
        public static readonly int SSRBlueNoise = Shader.PropertyToID("_SSRBlueNoise");
        public static readonly int SSRAbedo = Shader.PropertyToID("_SSRAbedo");
        public static readonly int SSRBRDFBias = Shader.PropertyToID("SSR_BRDFBias");
        public static readonly int SSRFilterDownsample = Shader.PropertyToID("_SSRFilterDownsample");
        public static readonly int FadeDistance = Shader.PropertyToID("_FadeDistance");
        public static readonly int SSRIntensity = Shader.PropertyToID("_SSRIntensity");
        /// <summary>
        /// Receives the blend factor of the volume, although the property has a different name in
        /// the shader.
        /// </summary>
        public static readonly int SSRBlendFactor = Shader.PropertyToID("_SSRShare");
    }
}
