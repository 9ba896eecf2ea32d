using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws decals onto the stored surfaces of the deferred path, before these are lit.</summary>
[ScriptApi]
public sealed class RenderFeatureDeferredDecal : INBRPRenderFeature
{
    const int DecalPoint = (int)InjectPoint.RenderGbuffer + 1;

    /// <summary>Stored with the feature; decals are drawn with their own materials.</summary>
    public Material? m_DecalMaterial;

    /// <summary>Without stored surfaces there is nothing to draw on.</summary>
    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (graph.HasActiveRenderFeature<RenderFeatureDefer>())
            graph.AddRenderPass<DummyData>(RenderPassNameConst.DecalPass, DecalPoint, SetUp, Render);
    }

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        ctx.pass.InputTexture(RTNameConst.GBufferDepthOcclusion, InputIDConst.DepthTexture);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
        ctx.pass.OutputTexture(RTNameConst.ColorBuffer, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.GBufferAlbedoMaterialFlag, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.GBufferNormalMetallicSmoothness, NBRPTextureUsage.ColorBuffer);
        ctx.pass.CanMerge = ctx.graph.IsTBDR();
    }

    static void Render(PassRenderContext ctx, ref DummyData data) =>
        ctx.context.DrawSceneRenderers(
            ctx.graph.FrameData.cullResult,
            NBRPRenderUtils.CreateDrawingSettings(
                new(in NBRPShaderTags._ShaderTagDeferredDecal),
                ctx.graph.FrameData,
                SortingCriteria.CommonOpaque
            ),
            FilteringSettings.defaultValue
        );
}
