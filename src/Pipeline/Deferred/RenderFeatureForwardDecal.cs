using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws decals on the lit opaque objects. This feature is never active by itself: a feature that needs forward decals must
/// call <see cref="AddRenderPasses"/>.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureForwardDecal : INBRPRenderFeature
{
    const string PassName = "ForwardDecal";

    /// <summary>Not used for rendering: decals are drawn with their own materials.</summary>
    public Material? m_DecalMaterial;
    public Material? m_TerrainDecalMaterial;

    public override bool IsActive(NBRPRenderGraph graph) => false;

    /// <summary>Adds the decal pass if a copy of the depth buffer is available, which decals need to find the surfaces.</summary>
    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (graph.HasActiveRenderFeature<RenderFeatureCopyDepth>())
            graph.AddRenderPass<DummyData>(PassName, InjectPoint.RenderFeatureForwardDecal, SetUp, ForwardPasses.DrawDecals);
    }

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        LightingInputs.DeclareTexture(ctx, RenderFeatureCopyDepth.CopyDepth, RTNameConst.DepthTexture, InputIDConst.DepthTexture);
        LightingInputs.DeclareShadows(ctx);
        ctx.pass.OutputTexture(RTNameConst.ColorBuffer, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
    }
}
