/*
 * Adds one pass for opaque and one for transparent objects, both drawing from the camera's culling
 * result in the frame data. Each pass has its own inject point, which places it in the frame.
 * ForwardPasses declares the textures and prepares the state, then the render methods here choose
 * sorting and filter for the draw. Nothing is kept on the feature between set-up and rendering, so
 * the methods are static and read what they need from the graph.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws and lights the objects of the scene: opaque objects first, transparent objects after the sky.</summary>
[ScriptApi]
public sealed class RenderFeatureFowardDrawObject : INBRPRenderFeature
{
    static readonly ShaderTagId[] opaquePasses =
    [
        NBRPShaderTags._ShaderTagUniversalForwardOnly,
        NBRPShaderTags._ShaderTagSRPDefaultUnlit,
        NBRPShaderTags._ShaderTagUniversalForward,
        RPDebugShaderTags._AlphaTest,
    ];

    static readonly ShaderTagId[] transparentPasses =
    [
        NBRPShaderTags._ShaderTagUniversalForward,
        NBRPShaderTags._ShaderTagUniversalForwardOnly,
        NBRPShaderTags._ShaderTagSRPDefaultUnlit,
        NBRPShaderTags._TransparentRWDepth,
    ];

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        graph.AddRenderPass<DummyData>(
            RenderPassNameConst.FowardOpaquePass,
            InjectPoint.RenderFowardOpaque,
            ForwardPasses.SetUpOpaque,
            RenderOpaque
        );
        graph.AddRenderPass<DummyData>(
            RenderPassNameConst.FowardTransparentPass,
            InjectPoint.RenderFowardTransparent,
            ForwardPasses.SetUpTransparent,
            RenderTransparent
        );
    }

    static void RenderOpaque(PassRenderContext ctx, ref DummyData data)
    {
        ForwardPasses.BeginOpaque(ctx);
        NBRPRenderingData frame = ctx.graph.FrameData;
        // The draw uses the tags that GetOpaquePasses returns; opaquePasses is only its input.
        DrawingSettings drawing = NBRPRenderUtils.CreateDrawingSettings(
            ForwardPasses.GetOpaquePasses(ctx, opaquePasses),
            frame,
            SortingCriteria.CommonOpaque
        );
        ctx.context.DrawSceneRenderers(frame.cullResult, drawing, NBRPRenderUtils.GetOpaqueFilter(ctx.graph));
    }

    static void RenderTransparent(PassRenderContext ctx, ref DummyData data)
    {
        ForwardPasses.BeginTransparent(ctx);
        // The "with" expression changes a copy, so the layer mask from the configuration does not
        // leak into the shared filter that the UI drawing also uses.
        ctx.context.DrawSceneRenderers(
            ctx.graph.FrameData.cullResult,
            ForwardPasses.CreateTransparentSettings(ctx, transparentPasses),
            NBRPRenderUtils.TransparentFilterSetting with
            {
                layerMask = ctx.graph.Config.m_TransparentLayerMask,
            }
        );
        // Must follow the draw, as the counterpart of BeginTransparent.
        ForwardPasses.EndTransparent(ctx);
    }
}
