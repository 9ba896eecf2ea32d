using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Draws decals over the finished picture of the solid things. It is never active: what wants forward decals in a frame adds the pass
/// itself.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureForwardDecal : INBRPRenderFeature
{
    const string ForwardDecal = "ForwardDecal";

    /// <summary>Stored with the feature; decals are drawn with their own materials.</summary>
    public Material? m_DecalMaterial;
    public Material? m_TerrainDecalMaterial;

    public override bool IsActive(NBRPRenderGraph graph) => false;

    /// <summary>Without a copy of the depth nobody knows where decals lie, and none are drawn.</summary>
    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (graph.HasActiveRenderFeature<RenderFeatureCopyDepth>())
            graph.AddRenderPass<DummyData>(ForwardDecal, InjectPoint.RenderFeatureForwardDecal, SetUp, ForwardPasses.DrawDecals);
    }

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        LitInputs.ReadFrom(ctx, RenderFeatureCopyDepth.CopyDepth, RTNameConst.DepthTexture, InputIDConst.DepthTexture);
        LitInputs.DeclareShadows(ctx);
        ctx.pass.OutputTexture(RTNameConst.ColorBuffer, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
    }
}
