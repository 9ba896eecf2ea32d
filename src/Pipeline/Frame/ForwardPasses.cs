/*
 * Supplies the set-up and drawing steps that forward features share for opaque, transparent, decal
 * and fast-moving objects. For opaque and transparent objects, a feature registers the set-up
 * method with the graph; its render function then calls the Begin method and draws with the passes
 * or settings returned here. DrawFleeting and DrawDecals do their own drawing. The class keeps no
 * state of its own, but keywords and matrices stay set on the command buffer, so EndTransparent
 * must follow BeginTransparent.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The common parts of the passes that light objects while drawing them.</summary>
public static class ForwardPasses
{
    const string InScene = "_IN_SCENE";
    const string PlanarReflectionPass = "SSPR";
    const string PlanarReflection = "SSPROutput";

    static readonly int planarReflection = Shader.PropertyToID("SSPRReflection");
    /// <summary>
    /// Replaces the caller's whole list on the deferred path: a feature that passes six tags still
    /// draws opaque objects with this one.
    /// </summary>
    static readonly ShaderTagId[] deferredPathTags = [NBRPShaderTags._ShaderTagUniversalForwardOnly];

    public static void SetUpOpaque(PassSetUpContext ctx, ref DummyData data)
    {
        LightingInputs.DeclareShadows(ctx);
        LightingInputs.DeclareSkylight(ctx);
        DeclareOutputs(ctx);
    }

    public static void BeginOpaque(PassRenderContext ctx)
    {
        // Keywords outlive the pass that set them, so each Begin method sets its own state instead
        // of relying on earlier passes.
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.ScreenSpaceOcclusion);
        LightingInputs.SetSkylightKeyword(ctx);
        LightingInputs.SetTintKeyword(ctx);
    }

    /// <summary>
    /// Returns the shader passes with which opaque objects are drawn. On the deferred path, most objects have already been drawn,
    /// so only the forward-only pass is used.
    /// </summary>
    public static ShaderTagId[] GetOpaquePasses(PassRenderContext ctx, ShaderTagId[] passes) =>
        ctx.graph.IsDefer() ? deferredPathTags : passes;

    public static void SetUpTransparent(PassSetUpContext ctx, ref DummyData data)
    {
        // The false must match the one given to SetTintKeyword in BeginTransparent, so that the
        // declared shadows and the shader variant agree.
        LightingInputs.DeclareShadows(ctx, areTinted: false);
        // The copy passes are only added in frames that need them, so each texture is declared
        // together with the name of the pass that fills it.
        LightingInputs.DeclareTexture(
            ctx,
            RenderFeatureCopyColor.CopyColor,
            RTNameConst.OpaqueTexture,
            InputIDConst.OpaqueTexture
        );
        LightingInputs.DeclareTexture(ctx, RenderFeatureCopyDepth.CopyDepth, RTNameConst.DepthTexture, InputIDConst.DepthTexture);
        LightingInputs.DeclareTexture(ctx, PlanarReflectionPass, PlanarReflection, planarReflection);
        RenderFeatureExponentialHeightFog.DeclareInputs(ctx);
        DeclareOutputs(ctx);
    }

    public static void BeginTransparent(PassRenderContext ctx)
    {
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.ScreenSpaceOcclusion);
        ctx.cmd.EnableKeyword(NBRPShaderKeywords.InFog);
        LightingInputs.SetTintKeyword(ctx, areTinted: false);
        if (ctx.graph.HasActiveRenderFeature<RenderFeatureExponentialHeightFog>())
            RenderFeatureExponentialHeightFog.EnableObjectFog(ctx.cmd);
        CameraData camera = ctx.graph.FrameData.cameraData;
        // Set in both directions: only a perspective camera that does not draw over others gets
        // the keyword, while an orthographic one turns it off.
        ctx.cmd.SetKeyword(InScene, !camera.drawsOverOthers && !camera.camera.orthographic);
        // The background has already been antialiased by TAA. Transparent objects have not, so jitter would make them flicker.
        ctx.cmd.SetViewProjection(camera.ViewMatrix, camera.NoJitterProjectMatrix);
    }

    /// <summary>
    /// Returns the settings for drawing transparent objects. Fast-moving effects are included, unless TAA is active: they are
    /// then drawn after TAA.
    /// </summary>
    public static DrawingSettings CreateTransparentSettings(PassRenderContext ctx, ShaderTagId[] passes)
    {
        DrawingSettings drawing = NBRPRenderUtils.CreateDrawingSettings(
            passes,
            ctx.graph.FrameData,
            SortingCriteria.CommonTransparent
        );
        // The given passes take the indexes 0 to Length - 1, so this appends one without replacing
        // any. With six passes, it gets index 6.
        if (!ctx.graph.HasRenderPass(RenderFeatureTAA.TAAPass))
            drawing.SetShaderPassName(passes.Length, NBRPShaderTags._ShaderTagFleeting);
        return drawing;
    }

    public static void SetUpFleeting(PassSetUpContext ctx, ref DummyData data)
    {
        LightingInputs.DeclareSkylight(ctx);
        ctx.pass.OutputTexture(RTNameConst.PrePassOut, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
    }

    public static void DrawFleeting(PassRenderContext ctx, ref DummyData data)
    {
        NBRPRenderingData frame = ctx.graph.FrameData;
        // This pass runs after TAA, so nothing would smooth out the jitter any more.
        ctx.cmd.SetViewProjection(frame.cameraData.ViewMatrix, frame.cameraData.NoJitterProjectMatrix);
        ctx.context.DrawSceneRenderers(
            frame.cullResult,
            NBRPRenderUtils.CreateDrawingSettings(
                new(in NBRPShaderTags._ShaderTagFleeting),
                frame,
                SortingCriteria.CommonTransparent
            ),
            NBRPRenderUtils.GetTransparentFilter(ctx.graph)
        );
    }

    /// <summary>Disables fog for everything that is drawn over the finished scene, such as the UI.</summary>
    public static void EndTransparent(PassRenderContext ctx)
    {
        // Undoes the keywords of BeginTransparent. Object fog is disabled without checking the
        // feature, and the matrices without jitter stay set.
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.InFog);
        RenderFeatureExponentialHeightFog.DisableObjectFog(ctx.cmd);
        ctx.cmd.DisableKeyword(InScene);
    }

    public static void DrawDecals(PassRenderContext ctx, ref DummyData data)
    {
        // Fog is enabled just for this draw, so that later passes don't inherit it.
        ctx.cmd.EnableKeyword(NBRPShaderKeywords.InFog);
        ctx.context.DrawSceneRenderers(
            ctx.graph.FrameData.cullResult,
            NBRPRenderUtils.CreateDrawingSettings(
                new(in NBRPShaderTags._ShaderTagForwardDecal),
                ctx.graph.FrameData,
                SortingCriteria.CommonOpaque
            ),
            FilteringSettings.defaultValue
        );
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.InFog);
    }

    static void DeclareOutputs(PassSetUpContext ctx)
    {
        ctx.pass.OutputTexture(RTNameConst.ColorBuffer, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
        // Both forward passes write the same color and depth buffers, but they may only be merged
        // when the graph uses TBDR.
        ctx.pass.CanMerge = ctx.graph.IsTBDR();
    }
}
