using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws decals on the lit opaque objects, with the decal light of the scene settings. This feature is never active by itself:
/// a feature that needs such decals must call <see cref="AddRenderPasses"/>.
/// </summary>
[ScriptApi]
public sealed class DRenderFeatureForwardDecal : INBRPRenderFeature
{
    const string PassName = "ForwardDecal";

    static readonly int decalLight = Shader.PropertyToID("_DecalGIItensity");

    /// <summary>Not used for rendering: decals are drawn with their own materials.</summary>
    public Material? m_DecalMaterial;
    public Material? m_TerrainDecalMaterial;

    public override bool IsActive(NBRPRenderGraph graph) => false;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass<DummyData>(PassName, InjectPoint.RenderFeatureForwardDecal, SetUp, Render);

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        if (ctx.graph.HasRenderPass(RenderFeatureCopyDepth.CopyDepth))
            ctx.pass.InputTexture(RTNameConst.DepthTexture, InputIDConst.DepthTexture);
        ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
    }

    static void Render(PassRenderContext ctx, ref DummyData data)
    {
        ctx.cmd.SetGlobalColor(decalLight, VolumeManager.stack.GetComponent<SceneSetting>().decalGIIntensity.value.linear);
        if (!ctx.graph.HasRenderPass(RenderFeatureCopyDepth.CopyDepth))
            ctx.SetGlobalTexture(ctx.graph.DepthBuffer!, InputIDConst.DepthTexture);
        ForwardPasses.DrawDecals(ctx, ref data);
    }
}
