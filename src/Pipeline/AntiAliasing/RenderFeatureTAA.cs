using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Smooths edges, and keeps still what is thinner than a pixel: each frame looks through another place of every pixel, and the
/// picture is a mean of the latest ones, carried along with what moves.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureTAA : RenderFeatureVolumeBase<TAA>
{
    public const string TAAPass = "TAA";
    const string HasMotion = "_MOTION_VECTORS";
    const string HasHistory = "_TAA_HISTORY";

    /// <summary>A camera that is suddenly farther away than this sees other things where it has seen the former ones.</summary>
    const float Jump = 5f;

    static readonly int motionTexture = Shader.PropertyToID("_MotionVectorTexture");
    static readonly int columns = Shader.PropertyToID("_TAAColumns");
    static readonly int rows = Shader.PropertyToID("_TAARows");
    static readonly int CurProject = Shader.PropertyToID("CurProject");

    readonly RenderFunc<TAAData> render;

    /// <summary>Mixes "_SourceTex" with "TAAHistory" by its first pass, and copies the alpha of "_SourceTex" by its second.</summary>
    public Material? m_TaaMaterial;

    /// <summary>Copies "_SourceTex".</summary>
    public Material? m_BlitMaterial;

    public RenderFeatureTAA() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && m_TaaMaterial.Exists() && m_BlitMaterial.Exists();

    /// <summary>The scene is drawn as seen through another place of each pixel.</summary>
    public override void PrepareFrame(PassSetUpContext ctx)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        camera.smoothingOffset = JitterUtils.GenerateRandomOffset(ref camera.smoothingSample);
        camera.ProjectionMatrix = JitterUtils.GetJitterProjMat(camera, camera.smoothingOffset);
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
        // The shader keeps something in the alpha, which not every picture has.
        desc.colorFormat = GraphicsFormat.R16G16B16A16_SFloat;
        data.output = ctx.graph.CreateTexture(RTNameConst.TAAOutput, desc, canAsPred: true);
        ctx.pass.OutputTexture(data.output, NBRPTextureUsage.Uniform);
        data.depth = ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture);
        data.history = ctx.graph.CreateLastingTexture(RTNameConst.TAAHistory, desc, out data.isFirst);
        data.isFirst |= ctx.graph.FrameData.cameraData.moved.magnitude > Jump;
        ctx.pass.InputTexture(data.history, InputIDConst.TAAHistory);
        ctx.pass.OutputTexture(data.history);
        data.hasMotion = ctx.graph.HasRenderPass(RenderPassNameConst.MotionVectorPass);
        if (data.hasMotion)
            ctx.pass.InputTexture(RTNameConst.CameraMotionVectorOutput, motionTexture);
        data.current = ctx.pass.InputTexture(RTNameConst.PrePassOut);
    }

    void Render(PassRenderContext ctx, ref TAAData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        m_TaaMaterial!.SetKeyword(HasMotion, data.hasMotion);
        m_TaaMaterial.SetKeyword(HasHistory, !data.isFirst);
        ctx.cmd.SetGlobalMatrix(CurProject, camera.GetGPUProjectionMatrix());
        NBRPRenderUtils.SetReprojection(ctx.cmd, camera);
        ctx.cmd.SetGlobalVector(columns, Weights(camera.smoothingOffset.x));
        ctx.cmd.SetGlobalVector(rows, Weights(camera.smoothingOffset.y));
        ctx.pass.DoFullScreenBlit(ctx, m_TaaMaterial, 0, data.output, data.current);
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.LinearToSRGBConversion);
        ctx.pass.DoFullScreenBlit(ctx, m_BlitMaterial!, 0, data.history, data.output);
        // Only in a texture does anybody see through the picture.
        if (camera.targetTexture is not null)
            ctx.pass.DoFullScreenBlit(ctx, m_TaaMaterial, 1, data.output, data.current, needLoadRT: true);
    }

    /// <summary>How much the texels before, at and after a place count that lies so far from the middle one.</summary>
    static Vector4 Weights(float offset)
    {
        Vector3 weights = new(Weight(offset - 1f), Weight(offset), Weight(offset + 1f));
        return weights / (weights.x + weights.y + weights.z);

        static float Weight(float distance) => MathF.Exp(-2.29f * distance * distance);
    }

    struct TAAData
    {
        public ResourceProxy history;
        public ResourceProxy current;
        public ResourceProxy depth;
        public ResourceProxy output;

        /// <summary>There is no earlier picture to go on from, or it shows another place.</summary>
        public bool isFirst;
        public bool hasMotion;
    }
}
