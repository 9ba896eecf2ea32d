using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Draws and lights the objects of the scene, the opaque ones first and the transparent ones after the sky.</summary>
[ScriptApi]
public sealed class RenderFeatureFowardDrawObject : INBRPRenderFeature
{
    const string UseSkylight = "_USE_SKYLIGHT";
    const string UseHeightFog = "USE_HEIGHT_FOG";
    const string TransparentShadows = "_TRANSPARENT_SHADOWS";
    const string PlanarReflectionPass = "SSPR";
    const string PlanarReflection = "SSPROutput";

    static readonly int skylight = Shader.PropertyToID("SkylightCaptureReflection");
    static readonly int skyIrradiance = Shader.PropertyToID("SkyIrradianceEnvironmentMap");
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
        ReadFrom(ctx, RenderPassNameConst.MainLightCSMPass, RTNameConst.MainLightShadowMap, InputIDConst.MainShadowMap);
        if (HasTransparentShadows(ctx.graph))
            ctx.pass.InputTexture(RTNameConst.MainLightTransparentShadowColor, InputIDConst.TransparentShadowColor);
        if (HasSkylight(ctx.graph))
        {
            ctx.pass.InputTexture(RTNameConst.SkylightCaptureReflection, skylight);
            ctx.pass.InputBuffer(RTNameConst.SkyIrradianceEnvironmentMap, skyIrradiance);
        }
        ReadFrom(
            ctx,
            RenderPassNameConst.AdditionalLightShadowPass,
            RTNameConst.AdditionalLightShadowMap,
            InputIDConst.AdditionalLightShadowmap
        );
        DrawOnPicture(ctx);
    }

    static void RenderOpaque(PassRenderContext ctx, ref DummyData data)
    {
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.ScreenSpaceOcclusion);
        ctx.cmd.SetKeyword(UseSkylight, HasSkylight(ctx.graph));
        ctx.cmd.SetKeyword(TransparentShadows, HasTransparentShadows(ctx.graph));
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
        ReadFrom(ctx, RenderPassNameConst.MainLightCSMPass, RTNameConst.MainLightShadowMap, InputIDConst.MainShadowMap);
        ReadFrom(ctx, RenderFeatureCopyColor.CopyColor, RTNameConst.OpaqueTexture, InputIDConst.OpaqueTexture);
        ReadFrom(ctx, RenderFeatureCopyDepth.CopyDepth, RTNameConst.DepthTexture, InputIDConst.DepthTexture);
        ReadFrom(ctx, PlanarReflectionPass, PlanarReflection, planarReflection);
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

    /// <summary>Reads what another pass makes, in frames that have that pass.</summary>
    static void ReadFrom(PassSetUpContext ctx, string pass, string texture, int property)
    {
        if (ctx.graph.HasRenderPass(pass))
            ctx.pass.InputTexture(texture, property);
    }

    static void DrawOnPicture(PassSetUpContext ctx)
    {
        ctx.pass.OutputTexture(RTNameConst.ColorBuffer, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
        ctx.pass.CanMerge = ctx.graph.IsTBDR();
    }

    /// <summary>The sunlight behind glass has the glass's colour.</summary>
    static bool HasTransparentShadows(NBRPRenderGraph graph) =>
        MainLightCSM.isCreate && graph.HasRenderPass(RenderPassNameConst.TransparentShadowColorPass);

    static bool HasSkylight(NBRPRenderGraph graph) =>
        graph.GetActiveRenderFeature<RenderFeatureSkyAtmosphere>() is { CapturesSkylight: true };
}
