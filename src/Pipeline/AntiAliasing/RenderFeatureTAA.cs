using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Temporal antialiasing (TAA): each frame is rendered with a different subpixel offset and blended with the previous frames,
/// which are reprojected along the motion vectors. This smooths edges and stabilizes details that are thinner than a pixel.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureTAA : RenderFeatureVolumeBase<TAA>
{
    public const string TAAPass = "TAA";
    const string MotionVectorsKeyword = "_MOTION_VECTORS";
    const string HistoryKeyword = "_TAA_HISTORY";

    /// <summary>The camera movement between two frames, in meters, above which the history is discarded.</summary>
    const float JumpDistance = 5f;

    static readonly int motionVectorTexture = Shader.PropertyToID("_MotionVectorTexture");
    static readonly int taaColumns = Shader.PropertyToID("_TAAColumns");
    static readonly int taaRows = Shader.PropertyToID("_TAARows");
    static readonly int CurProject = Shader.PropertyToID("CurProject");

    readonly RenderFunc<TAAData> render;

    /// <summary>
    /// The material with two passes: blending "_SourceTex" with "TAAHistory", and copying the alpha channel of "_SourceTex".
    /// </summary>
    public Material? m_TaaMaterial;

    /// <summary>The material that copies "_SourceTex".</summary>
    public Material? m_BlitMaterial;

    public RenderFeatureTAA() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && m_TaaMaterial.Exists() && m_BlitMaterial.Exists();

    /// <summary>Shifts the projection by a subpixel offset that differs between successive frames.</summary>
    public override void PrepareFrame(PassSetUpContext ctx)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        camera.taaJitter = JitterUtils.GenerateRandomOffset(ref camera.taaSampleIndex);
        camera.ProjectionMatrix = JitterUtils.GetJitterProjMat(camera, camera.taaJitter);
    }

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        graph.AddRenderPass(TAAPass, (int)PostEffectInjectPoint.RenderTAA, SetUp, render);
        graph.AddRenderPass<DummyData>(
            "FleetingThings",
            (int)PostEffectInjectPoint.RenderTAA,
            ForwardPasses.SetUpFleeting,
            ForwardPasses.DrawFleeting
        );
    }

    static void SetUp(PassSetUpContext ctx, ref TAAData data)
    {
        TextureDesc desc = ctx.graph.GetDescription();
        // The shader stores data in the alpha channel, which not every color format has.
        desc.colorFormat = GraphicsFormat.R16G16B16A16_SFloat;
        data.output = ctx.graph.CreateTexture(RTNameConst.TAAOutput, desc, canAsPred: true);
        ctx.pass.OutputTexture(data.output, NBRPTextureUsage.Uniform);
        data.depth = ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture);
        data.history = ctx.graph.CreatePersistentTexture(RTNameConst.TAAHistory, desc, out data.isFirst);
        data.isFirst |= ctx.graph.FrameData.cameraData.movement.magnitude > JumpDistance;
        ctx.pass.InputTexture(data.history, InputIDConst.TAAHistory);
        ctx.pass.OutputTexture(data.history);
        data.hasMotionVectors = ctx.graph.HasRenderPass(RenderPassNameConst.MotionVectorPass);
        if (data.hasMotionVectors)
            ctx.pass.InputTexture(RTNameConst.CameraMotionVectorOutput, motionVectorTexture);
        data.current = ctx.pass.InputTexture(RTNameConst.PrePassOut);
    }

    void Render(PassRenderContext ctx, ref TAAData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        m_TaaMaterial!.SetKeyword(MotionVectorsKeyword, data.hasMotionVectors);
        m_TaaMaterial.SetKeyword(HistoryKeyword, !data.isFirst);
        ctx.cmd.SetGlobalMatrix(CurProject, camera.GetGPUProjectionMatrix());
        NBRPRenderUtils.SetReprojection(ctx.cmd, camera);
        ctx.cmd.SetGlobalVector(taaColumns, GetWeights(camera.taaJitter.x));
        ctx.cmd.SetGlobalVector(taaRows, GetWeights(camera.taaJitter.y));
        ctx.pass.DoFullScreenBlit(ctx, m_TaaMaterial, 0, data.output, data.current);
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.LinearToSRGBConversion);
        ctx.pass.DoFullScreenBlit(ctx, m_BlitMaterial!, 0, data.history, data.output);
        // The alpha of the frame is only used if the camera renders to a texture.
        if (camera.targetTexture is not null)
            ctx.pass.DoFullScreenBlit(ctx, m_TaaMaterial, 1, data.output, data.current, needLoadRT: true);
    }

    /// <summary>
    /// Returns the filter weights of the previous, the current and the next texel on one axis, for a jitter offset in pixels.
    /// </summary>
    static Vector4 GetWeights(float offset)
    {
        Vector3 weights = new(GetWeight(offset - 1f), GetWeight(offset), GetWeight(offset + 1f));
        return weights / (weights.x + weights.y + weights.z);

        static float GetWeight(float distance) => MathF.Exp(-2.29f * distance * distance);
    }

    struct TAAData
    {
        public ResourceProxy history;
        public ResourceProxy current;
        public ResourceProxy depth;
        public ResourceProxy output;

        /// <summary>Whether there is no usable history: there is no previous frame, or the camera has jumped.</summary>
        public bool isFirst;
        public bool hasMotionVectors;
    }
}
