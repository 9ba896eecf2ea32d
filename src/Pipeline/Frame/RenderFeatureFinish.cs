using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Gives the finished picture of the scene its look, in one go: smooth edges, exposure, and the curve that brings its light into the
/// range of the display. Volumes say what of it there is, by <see cref="EdgeSmoothing"/>, <see cref="ColorAdjustments"/> and
/// <see cref="Tonemapping"/>.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureFinish : INBRPRenderFeaturePostEffect
{
    const string FinishPass = "Finish";
    const string Output = "FinishOutput";
    const string SmoothEdges = "_SMOOTH_EDGES";
    static readonly int exposure = Shader.PropertyToID("_Exposure");

    readonly RenderFunc<Data> render;

    /// <summary>Draws "_SourceTex" with its first pass.</summary>
    public Material? m_Material;

    public RenderFeatureFinish() => render = Render;

    static EdgeSmoothing Edges => VolumeManager.stack.GetComponent<EdgeSmoothing>();
    static Tonemapping Curve => VolumeManager.stack.GetComponent<Tonemapping>();
    static float Stops => VolumeManager.stack.GetComponent<ColorAdjustments>().postExposure.value;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && m_Material.Exists() && (Edges.IsActive() || Curve.IsActive() || Stops != 0f);

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(FinishPass, (int)PostEffectInjectPoint.RenderUberCombine, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref Data data)
    {
        data.Input = ctx.pass.InputTexture(RTNameConst.PrePassOut, InputIDConst.SourceTexture);
        data.Output = ctx.pass.OutputTexture(ctx.graph.CreateOutputOfEffect(Output, ctx.pass));
    }

    void Render(PassRenderContext ctx, ref Data data)
    {
        bool isForDisplay = data.Output.Name == RTNameConst.BackBuffer;
        TonemappingMode curve = Curve.mode.value;
        ctx.cmd.SetKeyword(
            NBRPShaderKeywords.LinearToSRGBConversion,
            isForDisplay && ctx.graph.FrameData.cameraData.needConvertBackBuffer
        );
        ctx.cmd.SetKeyword(SmoothEdges, Edges.IsActive());
        ctx.cmd.SetKeyword(NBRPShaderKeywords.TonemapACES, curve == TonemappingMode.ACES);
        ctx.cmd.SetKeyword(NBRPShaderKeywords.TonemapNeutral, curve == TonemappingMode.Neutral);
        ctx.cmd.SetKeyword(NBRPShaderKeywords.TonemapMarmosetHejl, curve == TonemappingMode.PreACES);
        ctx.cmd.SetGlobalFloat(exposure, MathF.Pow(2f, Stops));
        ctx.pass.DoFullScreenBlit(ctx, m_Material!, 0, data.Output, data.Input);
    }

    struct Data
    {
        public ResourceProxy Input;
        public ResourceProxy Output;
    }
}
