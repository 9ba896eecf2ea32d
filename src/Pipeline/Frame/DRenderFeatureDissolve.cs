using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws a full-screen material before the scene, for example a transition between two views. While this feature is active,
/// opaque objects are hidden, except those on the layers that <see cref="DRenderFeatureFowardDrawObject"/> keeps.
/// </summary>
[ScriptApi]
public sealed class DRenderFeatureDissolve : INBRPRenderFeaturePostEffect
{
    const string PassName = "Dissolve";

    readonly RenderFunc<DummyData> render;

    /// <summary>The material whose first pass is drawn. Null disables the feature.</summary>
    public Material? dissolveMaterial;

    /// <summary>Has no effect. The value is only stored for scripts.</summary>
    public LayerMask ignoreLayer;

    public DRenderFeatureDissolve() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && dissolveMaterial.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(PassName, (int)DInjectPoint.RenderDissolve, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref DummyData data) =>
        ctx.pass.OutputTexture(RTNameConst.ColorBuffer, NBRPTextureUsage.ColorBuffer);

    void Render(PassRenderContext ctx, ref DummyData data) => NBRPDrawUtils.DrawFullScreen(ctx, dissolveMaterial!);
}
