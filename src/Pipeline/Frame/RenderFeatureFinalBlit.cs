using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Ends a frame: brings the picture to the camera's target, unless another feature does.</summary>
[ScriptApi]
public sealed class RenderFeatureFinalBlit : INBRPRenderFeature
{
    readonly RenderFunc<FinalBlitData> render;

    /// <summary>
    /// Draws "_SourceTex" for the display with its first pass; the depth of the scene is there as "_CameraDepthTexture".
    /// Pictures for textures are copied as they are: they will be part of another picture that is made for the display.
    /// </summary>
    public Material? m_BlitMaterial;

    public RenderFeatureFinalBlit() => render = Render;

    public override bool WritesBackBuffer => true;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && !NBRPDebugManager.IsDebuging(graph) && m_BlitMaterial.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (graph.FrameData.cameraData.drawsOver)
            return;
        foreach (INBRPRenderFeature feature in graph.ActiveRenderFeatures)
            if (feature != this && feature.WritesBackBuffer)
                return;
        graph.AddRenderPass(RenderPassNameConst.FinalBlitPass, InjectPoint.RenderFinalBlit, SetUp, render);
    }

    static void SetUp(PassSetUpContext ctx, ref FinalBlitData data)
    {
        data.input = ctx.pass.InputTexture(RTNameConst.PrePassOut, InputIDConst.SourceTexture);
        data.output = ctx.pass.OutputTexture(RTNameConst.BackBuffer, NBRPTextureUsage.Uniform);
        ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture);
    }

    void Render(PassRenderContext ctx, ref FinalBlitData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        if (camera.targetTexture is null)
        {
            ctx.cmd.SetKeyword(NBRPShaderKeywords.LinearToSRGBConversion, camera.needConvertBackBuffer);
            ctx.pass.DoFullScreenBlit(ctx, m_BlitMaterial!, 0, data.output, data.input);
        }
        else
            ctx.cmd.Blit(ctx.pass.GetGraphicIdentier(data.input), ctx.pass.GetGraphicIdentier(data.output));
    }

    struct FinalBlitData
    {
        public ResourceProxy input;
        public ResourceProxy output;
    }
}
