using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws the scene's sky, for cameras that begin with it, unless the atmosphere draws the sky.</summary>
[ScriptApi]
public sealed class RenderFeatureSkyBox : INBRPRenderFeature
{
    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && graph.FrameData.showsSky;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (!graph.HasActiveRenderFeature<RenderFeatureSkyAtmosphere>())
            graph.AddRenderPass<DummyData>(RenderPassNameConst.DrawSkyBoxPass, InjectPoint.RenderSkyBox, SetUp, Render);
    }

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
        ctx.pass.CanMerge = ctx.graph.IsTBDR();
    }

    static void Render(PassRenderContext ctx, ref DummyData data) =>
        ctx.context.DrawSkyBox(ctx.graph.FrameData.cameraData.camera);
}
