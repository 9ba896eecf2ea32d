/*
 * Runs deferred shading as two render graph passes. The first draws opaque objects into the
 * G-buffer textures and the stencil buffer; the second reads those textures and adds the visible
 * lights to the color buffer. AddRenderPasses registers both, and each has a set-up method that
 * declares its textures and a render method that records its commands. The light pass picks one of
 * three materials for the device and leaves the drawing to RenderFeatureLightTool.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Implements deferred shading: opaque objects are drawn into the G-buffer, then each light is added to the pixels in its range.
/// The cost of a light only depends on the number of these pixels.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureDefer : INBRPRenderFeature
{
    /// <summary>
    /// Two steps after the G-buffer pass, because the decal pass of RenderFeatureDeferredDecal sits
    /// one step after it and must change the G-buffer before the lights read it.
    /// </summary>
    const int LightPoint = (int)InjectPoint.RenderGbuffer + 2;

    /// <summary>The lighting material that reads the G-buffer from pixel local storage.</summary>
    public Material? m_stencilMatPLS;

    /// <summary>The lighting material that reads the G-buffer from textures.</summary>
    public Material? m_stencilMatMDV;

    /// <summary>The lighting material that reads the G-buffer with framebuffer fetch.</summary>
    public Material? m_stencilMatFBF;

    /// <summary>
    /// Held in a field because RenderLights needs the materials of this instance, and converting an
    /// instance method to a delegate at each call would allocate.
    /// </summary>
    readonly RenderFunc<DeferLightRenderData> renderLights;

    public RenderFeatureDefer() => renderLights = RenderLights;

    /// <summary>
    /// A frame uses one material, but the choice is made only in RenderLights, so all three have to
    /// exist before the feature counts as active.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) =>
        m_stencilMatPLS.Exists() && m_stencilMatMDV.Exists() && m_stencilMatFBF.Exists() && base.IsActive(graph);

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        graph.AddRenderPass<GBufferRenderData>(
            RenderPassNameConst.GBufferPass,
            InjectPoint.RenderGbuffer,
            SetUpGBuffer,
            RenderGBuffer
        );
        if (graph.FrameData.lightData.visibleLights.Count > 0)
            graph.AddRenderPass(RenderPassNameConst.LightVolumePass, LightPoint, SetUpLights, renderLights);
    }

    static void SetUpGBuffer(PassSetUpContext ctx, ref GBufferRenderData data)
    {
        LightingInputs.DeclareSkylight(ctx);
        const GraphicsFormat ByteFormat = GraphicsFormat.R8G8B8A8_UNorm;
        ctx.pass.OutputTexture(RTNameConst.ColorBuffer, NBRPTextureUsage.ColorBuffer);
        CreateOutput(RTNameConst.GBufferAlbedoMaterialFlag, ByteFormat);
        CreateOutput(RTNameConst.GBufferDepthOcclusion, ByteFormat);
        CreateOutput(RTNameConst.GBufferNormalMetallicSmoothness, ByteFormat);
        // SetUpLights reads this texture under the same condition, so the two checks must stay the
        // same.
        if (ctx.graph.FrameData.lightData.supportsLightLayers)
            CreateOutput(RTNameConst.GBufferLightLayer, GraphicsFormat.R8_UNorm);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
        ctx.pass.CanMerge = ctx.graph.IsTBDR();

        void CreateOutput(string name, GraphicsFormat format)
        {
            CameraData camera = ctx.graph.FrameData.cameraData;
            // The attachments of a pass need equal sample counts, so the G-buffer copies that of
            // the camera target.
            TextureDesc desc = NBRPRenderUtils.GetDescription(camera, format, 1f) with
            {
                msaaSamples = camera.targetDesc.msaaSamples,
            };
            ctx.pass.OutputTexture(ctx.graph.CreateTexture(name, desc), NBRPTextureUsage.ColorBuffer);
        }
    }

    static void RenderGBuffer(PassRenderContext ctx, ref GBufferRenderData data)
    {
        bool usesTileMemory = DeviceUtils.DeviceSupportPLS() && ctx.graph.IsTBDR();
        data.PrepareGBufferRenderData(
            ctx.graph,
            usesTileMemory ? NBRPShaderTags._ShaderTagUniversalGBufferPLS : NBRPShaderTags._ShaderTagUniversalGBuffer
        );
        ctx.cmd.EnableKeyword(NBRPShaderKeywords._GBUFFER_NORMALS_OCT);
        LightingInputs.SetSkylightKeyword(ctx);
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.ScreenSpaceOcclusion);
        // The stencil state follows the material type: a "SimpleLit" object gets stencil reference
        // 64, a "Lit" one 40.
        ctx.context.DrawSceneRenderers(
            ctx.graph.FrameData.cullResult,
            data.drawSetting,
            data.filteringSettings,
            data.shaderTagType,
            data.tagValues,
            data.stateBlocks
        );
        ctx.cmd.DisableKeyword(NBRPShaderKeywords._GBUFFER_NORMALS_OCT);
    }

    static void SetUpLights(PassSetUpContext ctx, ref DeferLightRenderData data)
    {
        ctx.pass.OutputTexture(RTNameConst.ColorBuffer, NBRPTextureUsage.ColorBuffer);
        ctx.pass.OutputTexture(RTNameConst.DepthBuffer, NBRPTextureUsage.DepthBuffer);
        ctx.pass.InputTexture(RTNameConst.GBufferAlbedoMaterialFlag, InputIDConst.GBufferAlbedoMaterialFlagID);
        // Depth comes from this texture, since the depth buffer itself is bound as an output for
        // the stencil marks of the light volumes.
        ctx.pass.InputTexture(RTNameConst.GBufferDepthOcclusion, InputIDConst.GBufferDepthOcclusionID);
        ctx.pass.InputTexture(RTNameConst.GBufferNormalMetallicSmoothness, InputIDConst.GBufferNormalMetallicSmoothnessID);
        if (ctx.graph.FrameData.lightData.supportsLightLayers)
            ctx.pass.InputTexture(RTNameConst.GBufferLightLayer, InputIDConst.GBufferLightLayerID);
        LightingInputs.DeclareShadows(ctx);
        ctx.pass.CanMerge = ctx.graph.IsTBDR();
    }

    void RenderLights(PassRenderContext ctx, ref DeferLightRenderData data)
    {
        data.SetupDeferLights(ctx.graph);
        // If either TBDR check fails, the texture material is used, even where PLS is supported.
        // If both pass, PLS is preferred over framebuffer fetch.
        Material material =
            !DeviceUtils.DeviceSupportTBDROnGLES() || !ctx.graph.IsTBDR() ? m_stencilMatMDV!
            : DeviceUtils.DeviceSupportPLS() ? m_stencilMatPLS!
            : m_stencilMatFBF!;
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.ScreenSpaceOcclusion);
        LightingInputs.SetTintKeyword(ctx);
        RenderFeatureLightTool.RenderStencilLights(ctx, data, material);
    }
}
