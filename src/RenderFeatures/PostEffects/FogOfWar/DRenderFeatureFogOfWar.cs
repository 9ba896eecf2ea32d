using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws a material of the game's own over the scene while <see cref="WarFog"/> is active, for maps whose fog needs no mask. Where there
/// is a mask <see cref="DRenderFeatureUberPostEffect"/> draws the fog.
/// </summary>
[ScriptApi]
public sealed class DRenderFeatureFogOfWar : RenderFeatureVolumeBase<WarFog>
{
    const string passName = "FogOfWarPass";

    readonly RenderFunc<DummyData> render;

    /// <summary>Draws over the whole picture with its first pass, and finds the land by "_CameraDepthTexture".</summary>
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
