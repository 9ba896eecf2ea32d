using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Replaces the final blit if the display requires converted colors. The conversion runs after the UI has been drawn, so that the
/// UI is blended in linear color space.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureSrgbConvertBlit : INBRPRenderFeature
{
    const int AfterUIPoint = (int)InjectPoint.RenderDrawUIObject + 1;

    readonly RenderFunc<ConvertData> render;

    /// <summary>The material whose first pass draws "_SourceTex".</summary>
    public Material? m_BlitMaterial;

    public RenderFeatureSrgbConvertBlit() => render = Render;

    public override bool WritesBackBuffer => true;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph)
        && graph.FrameData.cameraData is { needConvertBackBuffer: true, camera.cameraType: not CameraType.SceneView }
        && !NBRPDebugManager.IsDebuging(graph)
        && m_BlitMaterial.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(RenderPassNameConst.UISRGBConvertBlitPass, AfterUIPoint, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref ConvertData data)
    {
        data.input = ctx.pass.InputTexture(RTNameConst.PrePassOut, InputIDConst.SourceTexture);
        data.output = ctx.pass.OutputTexture(RTNameConst.BackBuffer, NBRPTextureUsage.Uniform);
        ctx.pass.StaticBackgroundMode_use = true;
    }

    void Render(PassRenderContext ctx, ref ConvertData data)
    {
        ctx.cmd.EnableKeyword(NBRPShaderKeywords.LinearToSRGBConversion);
        ctx.pass.DoFullScreenBlit(ctx, m_BlitMaterial!, 0, data.output, data.input);
    }

    struct ConvertData
    {
        public ResourceProxy input;
        public ResourceProxy output;
    }
}
