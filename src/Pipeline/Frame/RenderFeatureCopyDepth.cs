using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Keeps the depth of the opaque objects in a texture, for passes that read depth while they draw with it.</summary>
[ScriptApi]
public sealed class RenderFeatureCopyDepth : INBRPRenderFeature
{
    /// <summary>The name of the pass, by which others find out whether the frame has the texture.</summary>
    public const string CopyDepth = "CopyDepth";
    const int AfterOpaque = (int)InjectPoint.RenderFowardOpaque + 1;

    readonly RenderFunc<DummyData> render;

    /// <summary>Writes "_CameraDepthAttachment" as depth.</summary>
    public Material? m_CopyDepthMaterial;

    /// <summary>The depth is copied in frames that show something on these layers.</summary>
    public LayerMask m_UseDepthLayers;

    public RenderFeatureCopyDepth() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && m_CopyDepthMaterial.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (
            (graph.FrameData.visibleLayerMasks & (uint)m_UseDepthLayers.value) != 0
            || graph.HasActiveRenderFeature<RenderFeatureGTAO>()
        )
            graph.AddRenderPass(CopyDepth, AfterOpaque, SetUp, render);
    }

    public override void PrepareFrame(PassSetUpContext ctx)
    {
        bool isKept = ctx.graph.HasActiveRenderFeature<RenderFeatureGTAO>();
        if (isKept || ctx.graph.HasRenderPass(CopyDepth))
            ctx.pass.OutputTexture(ctx.graph.CreateTexture(RTNameConst.DepthTexture, ctx.graph.GetDepthDescription(), isKept));
    }

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthAttachment);
        ctx.pass.OutputTexture(RTNameConst.DepthTexture, NBRPTextureUsage.ColorBuffer).IsOverwrite = true;
    }

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        NBRPDrawUtils.DrawFullScreen(ctx, m_CopyDepthMaterial!);
    }
}
