using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Copies the finished frame to the camera's target, unless another feature does this.</summary>
[ScriptApi]
public class RenderFeatureFinalBlit : INBRPRenderFeature
{
    readonly RenderFunc<FinalBlitData> render;

    /// <summary>The material whose first pass draws "_SourceTex" to the entire target.</summary>
    public Material? m_BlitMaterial;

    public RenderFeatureFinalBlit() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && !NBRPDebugManager.IsDebuging(graph) && m_BlitMaterial.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (!graph.FrameData.cameraData.drawsOverOthers && !graph.HasBackBufferWriter)
            graph.AddRenderPass(RenderPassNameConst.FinalBlitPass, InjectPoint.RenderFinalBlit, SetUp, render);
    }

    static void SetUp(PassSetUpContext ctx, ref FinalBlitData data)
    {
        // The last effect has already written to the target.
        if (ctx.graph.IsBackBufferWritten)
            return;
        data.input = ctx.pass.InputTexture(RTNameConst.PrePassOut, InputIDConst.SourceTexture);
        data.output = ctx.pass.OutputTexture(RTNameConst.BackBuffer, NBRPTextureUsage.Uniform);
    }

    void Render(PassRenderContext ctx, ref FinalBlitData data)
    {
        ctx.cmd.SetKeyword(NBRPShaderKeywords.LinearToSRGBConversion, ctx.graph.FrameData.cameraData.needConvertBackBuffer);
        ctx.pass.DoFullScreenBlit(ctx, m_BlitMaterial!, 0, data.output, data.input);
    }

    struct FinalBlitData
    {
        public ResourceProxy input;
        public ResourceProxy output;
    }
}
