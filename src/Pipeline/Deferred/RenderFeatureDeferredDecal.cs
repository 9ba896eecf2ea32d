/*
 * Adds one render graph pass that lets decals change albedo and normals in the G-buffer after the
 * opaque objects are drawn, so that the later light pass shades them like the surface below.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws decals into the G-buffer of the deferred path before lighting.</summary>
[ScriptApi]
public sealed class RenderFeatureDeferredDecal : INBRPRenderFeature
{
    const int DecalPoint = (int)InjectPoint.RenderGbuffer + 1;

    /// <summary>Not used for rendering: decals are drawn with their own materials.</summary>
    public Material? m_DecalMaterial;

    /// <summary>Adds the decal pass if the deferred path is active.</summary>
    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        // The G-buffer textures that SetUp names are created by RenderFeatureDefer, so the pass is
        // added only while that feature is active.
        if (graph.HasActiveRenderFeature<RenderFeatureDefer>())
            graph.AddRenderPass<DummyData>(RenderPassNameConst.DecalPass, DecalPoint, SetUp, Render);
    }

    static void SetUp(PassSetUpContext ctx, ref DummyData data)
    {
        // Decals find the surface through this texture, bound under the ID of the depth texture.
        // It is read here and therefore is not among the outputs below.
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
