using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws and lights the objects of the scene, the opaque ones first and the transparent ones after the sky.</summary>
[ScriptApi]
public sealed class RenderFeatureFowardDrawObject : INBRPRenderFeature
{
    const string UseHeightFog = "USE_HEIGHT_FOG";
    const string PlanarReflectionPass = "SSPR";
    const string PlanarReflection = "SSPROutput";

    static readonly int planarReflection = Shader.PropertyToID("SSPRReflection");

    static readonly ShaderTagId[] opaquePasses =
    [
        NBRPShaderTags._ShaderTagUniversalForwardOnly,
        NBRPShaderTags._ShaderTagSRPDefaultUnlit,
        NBRPShaderTags._ShaderTagUniversalForward,
        RPDebugShaderTags._AlphaTest,
    ];

    /// <summary>All other objects are lit from the G-buffer.</summary>
    static readonly ShaderTagId[] opaquePassesOfDeferredPath = [NBRPShaderTags._ShaderTagUniversalForwardOnly];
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
            SetUpOpaque,
            RenderOpaque
        );
        graph.AddRenderPass<DummyData>(
            RenderPassNameConst.FowardTransparentPass,
            InjectPoint.RenderFowardTransparent,
            SetUpTransparent,
            RenderTransparent
        );
    }

    static void SetUpOpaque(PassSetUpContext ctx, ref DummyData data)
    {
        LitInputs.DeclareShadows(ctx);
        LitInputs.DeclareSkylight(ctx);
        DrawOnPicture(ctx);
    }

    static void RenderOpaque(PassRenderContext ctx, ref DummyData data)
    {
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.ScreenSpaceOcclusion);
        LitInputs.SetSkylightKeyword(ctx);
        LitInputs.SetTintKeyword(ctx);
        NBRPRenderingData frame = ctx.graph.FrameData;
        DrawingSettings drawing = NBRPRenderUtils.CreateDrawingSettings(
            ctx.graph.IsDefer() ? opaquePassesOfDeferredPath : opaquePasses,
            frame,
            SortingCriteria.CommonOpaque
        );
        FilteringSettings filtering = NBRPRenderUtils.OpaqueFiterSetting with
        {
            layerMask = frame.addtionalCameraData.cullingLayerMask,
        };
        ctx.context.DrawSceneRenderers(frame.cullResult, drawing, filtering);
    }

    static void SetUpTransparent(PassSetUpContext ctx, ref DummyData data)
    {
        LitInputs.DeclareShadows(ctx);
        LitInputs.ReadFrom(ctx, RenderFeatureCopyColor.CopyColor, RTNameConst.OpaqueTexture, InputIDConst.OpaqueTexture);
        LitInputs.ReadFrom(ctx, RenderFeatureCopyDepth.CopyDepth, RTNameConst.DepthTexture, InputIDConst.DepthTexture);
        LitInputs.ReadFrom(ctx, PlanarReflectionPass, PlanarReflection, planarReflection);
        DrawOnPicture(ctx);
    }

    static void RenderTransparent(PassRenderContext ctx, ref DummyData data)
    {
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.ScreenSpaceOcclusion);
        ctx.cmd.SetKeyword(UseHeightFog, ctx.graph.HasActiveRenderFeature<RenderFeatureExponentialHeightFog>());
        // What is behind them has been smoothed over several frames already; they have not, and would tremble.
        NBRPRenderingData frame = ctx.graph.FrameData;
        ctx.cmd.SetViewProjection(frame.cameraData.ViewMatrix, frame.cameraData.NoJitterProjectMatrix);
        ctx.context.DrawSceneRenderers(
            frame.cullResult,
            NBRPRenderUtils.CreateDrawingSettings(transparentPasses, frame, SortingCriteria.CommonTransparent),
            NBRPRenderUtils.TransparentFilterSetting
        );
    }

    static void DrawOnPicture(PassSetUpContext ctx)
    {
        ctx.pass.OutputTexture(RTNameConst.ColorBuffer, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
        ctx.pass.CanMerge = ctx.graph.IsTBDR();
    }
}
