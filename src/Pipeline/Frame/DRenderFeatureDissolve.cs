using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Begins the picture with what a material draws, such as the passage from one view of the scene to another. While it is active the
/// scene's opaque objects are left out, but for those that <see cref="DRenderFeatureFowardDrawObject"/> is told to keep.
/// </summary>
[ScriptApi]
public sealed class DRenderFeatureDissolve : INBRPRenderFeaturePostEffect
{
    const string PassName = "Dissolve";

    readonly RenderFunc<DummyData> render;

    /// <summary>Draws over the whole picture with its first pass. None switches the feature off.</summary>
    public Material? dissolveMaterial;

    /// <summary>Kept for scripts.</summary>
    public LayerMask ignoreLayer;

    public DRenderFeatureDissolve() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && dissolveMaterial.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(PassName, (int)DInjectPoint.RenderDissolve, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref DummyData data) =>
        ctx.pass.OutputTexture(RTNameConst.ColorBuffer, NBRPTextureUsage.ColorBuffer);

    void Render(PassRenderContext ctx, ref DummyData data) => NBRPDrawUtils.DrawFullScreen(ctx, dissolveMaterial!);
}
