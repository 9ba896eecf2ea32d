using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Gives the finished picture of the scene its look, in one go: glow, vignette, colour fringes, exposure, grading with its tone
/// curve, brightness. What it ends with has no steps in it that the eye could see. Where no other effect smooths the edges, it
/// does that too.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureUberPostEffect : INBRPRenderFeaturePostEffect
{
    const string Output = "PostEffectOutput";

    readonly RenderFunc<Data> render;

    /// <summary>Draws "_SourceTex" with its first pass.</summary>
    public Material? m_Mat;

    /// <summary>A second table of colours, for the picture as it is seen: as many squares in a row as it is high.</summary>
    public Texture2D? m_Lut;

    public RenderFeatureUberPostEffect() => render = Render;

    public Material? UberMaterial => m_Mat;
    public Texture2D? UberLutTex => m_Lut;

    /// <summary>The brightness that the player has chosen, for all cameras.</summary>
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
        UberLook.DeclareInputs(ctx);
        data.Input = ctx.pass.InputTexture(RTNameConst.PrePassOut, InputIDConst.SourceTexture);
        data.Output = ctx.pass.OutputTexture(ctx.graph.CreateOutputOfEffect(Output, ctx.pass));
    }

    void Render(PassRenderContext ctx, ref Data data)
    {
        Material material = m_Mat!;
        UberLook.Write(ctx, material, m_Lut, isForDisplay: data.Output.Name == RTNameConst.BackBuffer);
        ctx.pass.DoFullScreenBlit(ctx, material, 0, data.Output, data.Input);
    }

    struct Data
    {
        public ResourceProxy Input;
        public ResourceProxy Output;
    }
}
