using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws the skybox of the camera, or of the scene if the camera has none. Only cameras that have the sky as their background
/// draw it, and only while <see cref="RenderFeatureSkyAtmosphere"/> is inactive.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureSkyBox : INBRPRenderFeature
{
    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && graph.FrameData.hasSkyBackground;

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
