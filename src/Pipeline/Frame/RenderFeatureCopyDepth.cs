using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Keeps the depth of the opaque objects in a texture, for passes that read depth while they draw with it.</summary>
[ScriptApi]
public sealed class RenderFeatureCopyDepth : INBRPRenderFeature
{
    /// <summary>The name of the pass, by which others find out whether the frame has the texture.</summary>
    public const string CopyDepth = "CopyDepth";

    // Crowds come last. Without them decals would lie on their clothes, and corners behind them darken them.
    const int AfterOpaque = (int)DInjectPoint.RenderAnimationInstance + 1;

    readonly SetUpFunc<CopyDepthData> setUp;
    readonly RenderFunc<CopyDepthData> render;

    /// <summary>Writes "_CameraDepthAttachment" as depth. None is needed, and a plain copy takes a third of the time.</summary>
    public Material? m_CopyDepthMaterial;

    /// <summary>The depth is copied in frames that show something on these layers.</summary>
    public LayerMask m_UseDepthLayers;

    public RenderFeatureCopyDepth() => (setUp, render) = (SetUp, Render);

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (
            (graph.FrameData.visibleLayerMasks & (uint)m_UseDepthLayers.value) != 0
            || graph.HasActiveRenderFeature<RenderFeatureGTAO>()
        )
            graph.AddRenderPass(CopyDepth, AfterOpaque, setUp, render);
    }

    public override void PrepareFrame(PassSetUpContext ctx)
    {
        bool isKept = ctx.graph.HasActiveRenderFeature<RenderFeatureGTAO>();
        if (isKept || ctx.graph.HasRenderPass(CopyDepth))
            ctx.pass.OutputTexture(ctx.graph.CreateTexture(RTNameConst.DepthTexture, ctx.graph.GetDepthDescription(), isKept));
    }

    void SetUp(PassSetUpContext ctx, ref CopyDepthData data)
    {
        bool isDrawn = m_CopyDepthMaterial.Exists();
        data.src = ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthAttachment);
        data.depthTexture = ctx.pass.OutputTexture(
            RTNameConst.DepthTexture,
            isDrawn ? NBRPTextureUsage.ColorBuffer : NBRPTextureUsage.Uniform
        );
        data.depthTexture.IsOverwrite = true;
    }

    void Render(PassRenderContext ctx, ref CopyDepthData data)
    {
        if (m_CopyDepthMaterial.Exists())
            NBRPDrawUtils.DrawFullScreen(ctx, m_CopyDepthMaterial!);
        else
            ctx.cmd.CopyTexture(ctx.pass.GetGraphicIdentier(data.src), ctx.pass.GetGraphicIdentier(data.depthTexture));
    }

    struct CopyDepthData
    {
        public ResourceProxy src;
        public ResourceProxy depthTexture;
    }
}
