using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws the depth of opaque objects before their colors. Hidden pixels are then not lit, and passes in between can read the
/// depth.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureDepthPrePass : INBRPRenderFeature
{
    const string DepthPrePass = "DepthPrePass";
    static readonly ShaderTagId depthOnly = new("DepthOnly");

    readonly RenderFunc<DummyData> render;

    /// <summary>The layers whose objects are drawn in the depth pre-pass.</summary>
    public LayerMask m_LayerMask;

    public RenderFeatureDepthPrePass() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && (graph.FrameData.visibleLayerMasks & (uint)m_LayerMask.value) != 0;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(DepthPrePass, InjectPoint.RenderDepthOnly, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        ctx.pass.OutputTexture(RTNameConst.ColorBuffer, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
    }

    void Render(PassRenderContext ctx, ref DummyData data)
    {
        NBRPRenderingData frame = ctx.graph.FrameData;
        DrawingSettings drawing = NBRPRenderUtils.CreateDrawingSettings(new(in depthOnly), frame, SortingCriteria.CommonOpaque);
        drawing.perObjectData = PerObjectData.None;
        FilteringSettings filtering = NBRPRenderUtils.GetOpaqueFilter(ctx.graph);
        filtering.layerMask &= m_LayerMask.value;
        ctx.context.DrawSceneRenderers(frame.cullResult, drawing, filtering);
    }
}
