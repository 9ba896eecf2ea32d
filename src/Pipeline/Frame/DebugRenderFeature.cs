using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Displays a texture of the render graph instead of the finished frame while the debug view is enabled.</summary>
[ScriptApi]
public sealed class DebugRenderFeature : INBRPRenderFeature
{
    const string DebugPass = "Debug";

    /// <summary>The offset of the pass from the selected inject point.</summary>
    const int InjectPointOffset = 4;

    readonly RenderFunc<DebugData> render;

    /// <summary>The material that draws "_SourceTex" to the entire target.</summary>
    public Material? m_BlitMaterial;

    public DebugRenderFeature() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && RenderGraphViewRuntimeManager.isDebug && m_BlitMaterial.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(DebugPass, RenderGraphViewRuntimeManager.passPoint + InjectPointOffset, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref DebugData data)
    {
        data.input = ctx.pass.InputTexture(RenderGraphViewRuntimeManager.RTName, InputIDConst.SourceTexture);
        data.output = ctx.pass.OutputTexture(RTNameConst.BackBuffer, NBRPTextureUsage.ColorBuffer);
        ctx.pass.AvoidCull = true;
    }

    void Render(PassRenderContext ctx, ref DebugData data)
    {
        ctx.cmd.DisableKeyword(NBRPShaderKeywords.LinearToSRGBConversion);
        ctx.Blit(data.input, data.output, m_BlitMaterial!, -1);
    }

    struct DebugData
    {
        public ResourceProxy input;
        public ResourceProxy output;
    }
}
