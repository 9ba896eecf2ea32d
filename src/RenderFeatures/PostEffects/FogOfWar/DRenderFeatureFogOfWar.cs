using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws a full-screen material over the scene while <see cref="WarFog"/> is active, for maps whose fog of war needs no mask. Fog
/// of war with a mask is drawn by <see cref="DRenderFeatureUberPostEffect"/>.
/// </summary>
[ScriptApi]
public sealed class DRenderFeatureFogOfWar : RenderFeatureVolumeBase<WarFog>
{
    const string passName = "FogOfWarPass";

    readonly RenderFunc<DummyData> render;

    /// <summary>
    /// The material whose first pass draws the fog. It can read the depth of the scene from "_CameraDepthTexture".
    /// </summary>
    public Material? globalWarFogMaterial;

    public DRenderFeatureFogOfWar() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) => globalWarFogMaterial.Exists() && base.IsActive(graph);

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(passName, (int)DInjectPoint.RenderFogOfWar, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
        ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture);
    }

    void Render(PassRenderContext ctx, ref DummyData data) => NBRPDrawUtils.DrawFullScreen(ctx, globalWarFogMaterial!);
}
