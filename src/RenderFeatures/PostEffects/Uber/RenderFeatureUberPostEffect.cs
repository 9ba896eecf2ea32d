using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Applies most post effects to the finished scene in a single pass: bloom, vignette, chromatic aberration, exposure, color
/// grading, tone mapping and brightness. Dithering prevents visible banding. If no antialiasing feature is active, edges are
/// smoothed here, too.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureUberPostEffect : INBRPRenderFeaturePostEffect
{
    const string OutputName = "PostEffectOutput";

    readonly RenderFunc<Data> render;

    /// <summary>The material whose first pass draws "_SourceTex".</summary>
    public Material? m_Mat;

    /// <summary>An additional color lookup table for display colors, or null. It is a horizontal strip of squares.</summary>
    public Texture2D? m_Lut;

    public RenderFeatureUberPostEffect() => render = Render;

    public Material? UberMaterial => m_Mat;
    public Texture2D? UberLutTex => m_Lut;

    /// <summary>Gets or sets the brightness that the player has selected. It applies to all cameras.</summary>
    public float brightness
    {
        get => BrightnessData.brightness;
        set => BrightnessData.SetBrightness(value);
    }

    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && m_Mat.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(RenderPassNameConst.UberPostPass, (int)PostEffectInjectPoint.RenderUberCombine, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref Data data)
    {
        UberPostParameters.DeclareInputs(ctx);
        data.Input = ctx.pass.InputTexture(RTNameConst.PrePassOut, InputIDConst.SourceTexture);
        data.Output = ctx.pass.OutputTexture(ctx.graph.CreateEffectOutput(OutputName, ctx.pass));
    }

    void Render(PassRenderContext ctx, ref Data data)
    {
        Material material = m_Mat!;
        UberPostParameters.SetMaterialProperties(ctx, material, m_Lut, isForDisplay: data.Output.Name == RTNameConst.BackBuffer);
        ctx.pass.DoFullScreenBlit(ctx, material, 0, data.Output, data.Input);
    }

    struct Data
    {
        public ResourceProxy Input;
        public ResourceProxy Output;
    }
}
