/*
 * Adds one render pass that computes indirect light and blends it into the color buffer. SetUp
 * declares the textures and stores their handles in SSGIData, which Render then reads. Render
 * traces the rays and runs two rounds of temporal filter and denoiser, the second round taking the
 * output of the first, before it combines the result with the frame. Each round has its own
 * history texture, which persists between frames and must be updated after the filter has read it.
 * The two rounds share the denoiser's output texture, so their order cannot be changed.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Screen-space global illumination (SSGI): for each pixel, a ray in a random direction searches the G-buffer for a surface that
/// lights it. The result is smoothed over several frames and adjacent pixels.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureSSGI : RenderFeatureVolumeBase<SSGI>
{
    public const string m_PassName = "SSGI";
    /// <summary>
    /// The edge length of a thread group in pixels, as CountGroups assumes it. It must match the
    /// group size declared by the denoiser's kernel, or the dispatch covers too few or too many
    /// pixels.
    /// </summary>
    const int GroupSize = 8;

    readonly SetUpFunc<SSGIData> setUp;
    readonly RenderFunc<SSGIData> render;

    /// <summary>The material with three passes: ray tracing, temporal filter, and adding the result to the frame.</summary>
    public Material? m_mat;
    public Texture? m_blueNoise;

    /// <summary>The denoiser, whose first kernel averages adjacent pixels on the same surface.</summary>
    public ComputeShader? m_Denoiser;
    public Texture? m_OwenScrambleNoise;

    /// <summary>
    /// The delegates are created once here, so that adding the pass in each frame does not allocate
    /// new ones.
    /// </summary>
    public RenderFeatureSSGI() => (setUp, render) = (SetUp, Render);

    /// <summary>
    /// Render and its helpers use the material and the denoiser without a null check and rely on
    /// this condition.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && m_mat.Exists() && m_Denoiser.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (ScreenRays.IsSupported(graph))
            graph.AddRenderPass(m_PassName, InjectPoint.RenderSSGIT, setUp, render);
    }

    static void SetUp(PassSetUpContext ctx, ref SSGIData data)
    {
        (data.normal, data.depth) = ScreenRays.DeclareInputs(ctx);
        data.albedo = ctx.pass.InputTexture(RTNameConst.GBufferAlbedoMaterialFlag);
        CameraData camera = ctx.graph.FrameData.cameraData;
        const GraphicsFormat LightFormat = GraphicsFormat.R16G16B16A16_SFloat;
        TextureDesc lightDesc = NBRPRenderUtils.GetDescription(camera, LightFormat, 1f);
        data.rayCast = CreateInternal(
            "SSGIRayCast",
            NBRPRenderUtils.GetDescription(camera, ctx.graph.GetDescription().colorFormat, 1f)
        );
        data.temporal = CreateInternal("SSGITemporal", lightDesc);
        data.temporal2 = CreateInternal("SSGITemporal2", lightDesc);
        // The denoiser writes this texture from a compute kernel, which requires random write
        // access. The size is truncated to whole pixels in the same way as in CountGroups.
        data.bilFilterOut = CreateInternal(
            "BilFilterOut",
            new((int)camera.pixelWidth, (int)camera.pixelHeight) { colorFormat = LightFormat, enableRandomWrite = true }
        );
        // Both histories have the same description as the temporal outputs, because CopyTexture
        // needs matching sizes and formats. They are created together, so the flag of the first
        // one is used for both.
        data.history1 = ctx.graph.CreatePersistentTexture("SSGIHistory1", lightDesc, out data.isFirst);
        data.history2 = ctx.graph.CreatePersistentTexture("SSGIHistory2", lightDesc, out _);
        // The histories are read as the previous frame and overwritten in the same pass, so they
        // are declared as outputs.
        ctx.pass.OutputTexture(data.history1);
        ctx.pass.OutputTexture(data.history2);
        data.sceneColor = ctx.pass.OutputTexture(RTNameConst.ColorBuffer, NBRPTextureUsage.Uniform);

        ResourceProxy CreateInternal(string name, in TextureDesc desc) => ctx.graph.CreateInternalTexture(name, desc, ctx.pass);
    }

    void Render(PassRenderContext ctx, ref SSGIData data)
    {
        SSGI settings = volumeData;
        Material material = m_mat!;
        NBRPRenderPass pass = ctx.pass;
        material.SetTexture(SSGIConst.BlueNoise, m_blueNoise);
        ScreenRays.SetMaterialProperties(ctx, material, 1f);
        // The last argument is false while the history is new, because it holds no earlier result
        // that could be blended in.
        ScreenRays.SetFilter(
            material,
            settings.TemporaryFilterClipBoxTolerance.value,
            settings.TemporaryFilterHistoryWeight.value,
            settings.TemporaryFilterPixelMotionSpeedMultier.value,
            !data.isFirst
        );
        pass.DoFullScreenBlit(ctx, material, 0, data.rayCast, pass.GetParam());
        ApplyTemporalFilter(ctx, data.rayCast, data.temporal, data.history1);
        SetDenoiserInputs(ctx, data);
        // Cycles through 0 to 3, so that the sample positions repeat after four frames. Frame 10,
        // for example, gives 2.
        int frameIndex = (int)(FrameCount.GetFrameCount() % 4);
        Denoise(ctx, data.temporal, data.bilFilterOut, settings.DenoiseKernalSize.value, frameIndex);
        // This must read bilFilterOut before the next call to Denoise overwrites it.
        ApplyTemporalFilter(ctx, data.bilFilterOut, data.temporal2, data.history2);
        // The second round starts from smoothed input and uses half the radius, for example 0.44
        // instead of 0.88. The index -1 keeps its sample positions fixed.
        Denoise(ctx, data.temporal2, data.bilFilterOut, settings.DenoiseKernalSize.value * 0.5f, -1);

        // The blend factor scales the light, so that the effect fades with the volume: an
        // intensity of 2 at a blend factor of 0.5 gives 1.
        material.SetFloat(SSGIConst.SSGIIntensity, settings.Intensity.value * settings.Enable.blendFactor);
        Params combineParams = pass.GetParam()
            .Add(SSGIConst.SSGICombineInput, data.bilFilterOut)
            .Add(SSGIConst.AbedoTexture, data.albedo);
        // The existing content of the color buffer must be loaded, because this pass adds to the
        // frame instead of replacing it.
        pass.DoFullScreenBlit(ctx, material, 2, data.sceneColor, combineParams, needLoadRT: true);
    }

    /// <summary>
    /// Blends the current image with the history into the output, then saves the output as the
    /// history of the next frame. The filter cannot write to the history directly, because it
    /// samples that texture while drawing.
    /// </summary>
    void ApplyTemporalFilter(PassRenderContext ctx, ResourceProxy current, ResourceProxy output, ResourceProxy history)
    {
        Params inputs = ctx.pass.GetParam().Add(ShaderPropertyID.TemporyCurr, current).Add(ShaderPropertyID.TemporyPrev, history);
        ctx.pass.DoFullScreenBlit(ctx, m_mat!, 1, output, inputs);
        ctx.cmd.CopyTexture(ctx.pass.GetGraphicIdentier(output), ctx.pass.GetGraphicIdentier(history));
    }

    /// <summary>
    /// Binds what both calls of Denoise have in common, so it must run before the first of them.
    /// Textures are bound per kernel, here kernel 0, the only one that is dispatched.
    /// </summary>
    void SetDenoiserInputs(PassRenderContext ctx, in SSGIData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        ComputeShader shader = m_Denoiser!;
        // The extent of the view at a distance of 1 from the camera. A field of view of 60 degrees
        // gives 2 * tan(30°), about 1.155.
        float viewWidth = MathF.Tan(camera.camera.fieldOfView * Mathf.Deg2Rad * 0.5f) * 2f;
        ctx.cmd.EnableKeyword(SSGIConst.FullScreenInput);
        ctx.cmd.SetGlobalTexture(SSGIConst.OwenScrambledTexture, m_OwenScrambleNoise);
        ctx.cmd.SetComputeTexture(shader, 0, SSGIConst.DepthTexture, ctx.pass.GetGraphicIdentier(data.depth));
        ctx.cmd.SetComputeTexture(shader, 0, SSGIConst.NormalTexture, ctx.pass.GetGraphicIdentier(data.normal));
        ctx.cmd.SetComputeInt(shader, SSGIConst.HalfResolutionFilter, 0);
        // Dividing the extent by the shorter side gives the size of a pixel at distance 1, about
        // 0.00107 for 1.155 and 1080 pixels. Multiplied by a distance, it gives the pixel's size
        // there.
        ctx.cmd.SetComputeFloat(
            shader,
            SSGIConst.PixelSpreadAngleTangent,
            viewWidth / MathF.Min(camera.pixelWidth, camera.pixelHeight)
        );
    }

    /// <param name="frameIndex">The index that rotates the sample positions from frame to frame. -1 disables the
    /// rotation.</param>
    void Denoise(PassRenderContext ctx, ResourceProxy input, ResourceProxy output, float radius, int frameIndex)
    {
        ComputeShader shader = m_Denoiser!;
        CameraData camera = ctx.graph.FrameData.cameraData;
        ctx.cmd.SetComputeFloat(shader, SSGIConst.DenoiserFilterRadius, radius);
        ctx.cmd.SetComputeInt(shader, SSGIConst.JitterFramePeriod, frameIndex);
        ctx.cmd.SetComputeTexture(shader, 0, SSGIConst.DenoiseInputTexture, ctx.pass.GetGraphicIdentier(input));
        ctx.cmd.SetComputeTexture(shader, 0, SSGIConst.DenoiseOutputTextureRW, ctx.pass.GetGraphicIdentier(output));
        ctx.cmd.Dispatch(shader, 0, CountGroups(camera.pixelWidth), CountGroups(camera.pixelHeight), 1);

        // Rounds up, so that a partly filled group at the edge is dispatched too: 1080 pixels give
        // 135 groups, 1081 give 136.
        static int CountGroups(float size) => ((int)size + GroupSize - 1) / GroupSize;
    }

    /// <summary>
    /// Carries the handles from SetUp to Render. They stand for graph resources and are resolved
    /// with GetGraphicIdentier where a command needs the actual texture.
    /// </summary>
    struct SSGIData
    {
        public ResourceProxy depth;
        public ResourceProxy normal;
        public ResourceProxy albedo;
        public ResourceProxy sceneColor;
        public ResourceProxy rayCast;
        public ResourceProxy temporal;
        public ResourceProxy temporal2;
        public ResourceProxy bilFilterOut;
        public ResourceProxy history1;
        public ResourceProxy history2;
        /// <summary>
        /// True if the history was newly created, in which case Render switches off its use.
        /// </summary>
        public bool isFirst;
    }

    /// <summary>
    /// The first entry is a keyword and is passed as a string. The others are property IDs.
    /// </summary>
    static class SSGIConst
    {
        public const string FullScreenInput = "FULL_RESOLUTION_INPUT";
        public static readonly int BlueNoise = ShaderPropertyID.BlueNoise;
        public static readonly int SSGICombineInput = Shader.PropertyToID("_SSGICombineInput");
        public static readonly int OwenScrambledTexture = Shader.PropertyToID("_OwenScrambledTexture");
        public static readonly int DenoiserFilterRadius = Shader.PropertyToID("_DenoiserFilterRadius");
        public static readonly int DenoiseInputTexture = Shader.PropertyToID("_DenoiseInputTexture");
        public static readonly int DepthTexture = Shader.PropertyToID("_DepthTexture");
        public static readonly int NormalTexture = ShaderPropertyID.NormalTexture;
        public static readonly int DenoiseOutputTextureRW = Shader.PropertyToID("_DenoiseOutputTextureRW");
        public static readonly int HalfResolutionFilter = Shader.PropertyToID("_HalfResolutionFilter");
        public static readonly int PixelSpreadAngleTangent = Shader.PropertyToID("_PixelSpreadAngleTangent");
        public static readonly int JitterFramePeriod = Shader.PropertyToID("_JitterFramePeriod");
        public static readonly int AbedoTexture = Shader.PropertyToID("_AbedoTexture");
        public static readonly int SSGIIntensity = Shader.PropertyToID("_SSGIIntensity");
    }
}
