using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Copies the depth buffer of the opaque objects to a texture, for passes that read the depth while the depth buffer is bound.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureCopyDepth : INBRPRenderFeature
{
    /// <summary>The name of the pass. Other features use it to check whether the frame has the texture.</summary>
    public const string CopyDepth = "CopyDepth";

    // Run after crowds of animated instances have been drawn. Otherwise, decals and ambient occlusion would treat them as if they
    // were not there.
    const int AfterOpaquePoint = (int)DInjectPoint.RenderAnimationInstance + 1;

    readonly SetUpFunc<CopyDepthData> setUp;
    readonly RenderFunc<CopyDepthData> render;

    /// <summary>
    /// The material that writes "_CameraDepthAttachment" as depth. It is optional: without it, a plain copy is used, which takes
    /// a third of the time.
    /// </summary>
    public Material? m_CopyDepthMaterial;

    /// <summary>
    /// The layers of the objects that need the copy. The depth is only copied if such an object is visible or ambient occlusion
    /// is active.
    /// </summary>
    public LayerMask m_UseDepthLayers;

    public RenderFeatureCopyDepth() => (setUp, render) = (SetUp, Render);

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (
            (graph.FrameData.visibleLayerMasks & (uint)m_UseDepthLayers.value) != 0
            || graph.HasActiveRenderFeature<RenderFeatureGTAO>()
        )
            graph.AddRenderPass(CopyDepth, AfterOpaquePoint, setUp, render);
    }

    public override void PrepareFrame(PassSetUpContext ctx)
    {
        bool isPersistent = ctx.graph.HasActiveRenderFeature<RenderFeatureGTAO>();
        if (isPersistent || ctx.graph.HasRenderPass(CopyDepth))
            ctx.pass.OutputTexture(
                ctx.graph.CreateTexture(RTNameConst.DepthTexture, ctx.graph.GetDepthDescription(), isPersistent)
            );
    }

    void SetUp(PassSetUpContext ctx, ref CopyDepthData data)
    {
        bool usesMaterial = m_CopyDepthMaterial.Exists();
        data.src = ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthAttachment);
        data.depthTexture = ctx.pass.OutputTexture(
            RTNameConst.DepthTexture,
            usesMaterial ? NBRPTextureUsage.ColorBuffer : NBRPTextureUsage.Uniform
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
