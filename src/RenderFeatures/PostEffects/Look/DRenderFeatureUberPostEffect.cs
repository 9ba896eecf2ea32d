using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// The game's final post effect for the scene. In addition to the effects of <see cref="RenderFeatureUberPostEffect"/>, it
/// applies sharpening and the fog of war. Before transparent objects are rendered, it applies cloud shadows.
/// </summary>
[ScriptApi]
public sealed partial class DRenderFeatureUberPostEffect : INBRPRenderFeaturePostEffect
{
    const string PostEffectOutputTex = "PostEffectOutput";
    const string CloudPass = "CloudShadow";
    const string CloudPassEnd = "CloudShadowEnd";

    /// <summary>The copy of the picture that refracting objects show has the shadows, too.</summary>
    const int BeforeCopyColor = (int)InjectPoint.RenderCopyColor - 1;

    readonly RenderFunc<Data> render;
    readonly RenderFunc<DummyData> renderClouds;

    /// <summary>The material with two passes: all effects on "_SourceTex", and cloud shadows on opaque objects.</summary>
    public Material? m_Mat;

    /// <summary>Whether the alpha channel of the frame is preserved, for showing it over other content.</summary>
    public bool use_alpha;

    /// <summary>An additional color lookup table for display colors, or null.</summary>
    public Texture2D? m_Lut;

    RenderTexture? m_DebugRT;

    public DRenderFeatureUberPostEffect() => (render, renderClouds) = (Render, RenderClouds);

    public Material? UberMaterial => m_Mat;
    public Texture2D? UberLutTex => m_Lut;

    /// <summary>Gets or sets the brightness that the player has selected. It applies to all cameras.</summary>
    public float brightness
    {
        get => BrightnessData.brightness;
        set => BrightnessData.SetBrightness(value);
    }

    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && m_Mat.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        graph.AddRenderPass(RenderPassNameConst.UberPostPass, (int)PostEffectInjectPoint.RenderUberCombine, SetUp, render);
        if (!HasClouds)
            return;
        graph.AddRenderPass(CloudPass, BeforeCopyColor, SetUpClouds, renderClouds);
        graph.AddRenderPass<DummyData>(CloudPassEnd, InjectPoint.RenderPostEffect, KeepPass, EndClouds);
    }

    /// <summary>Returns the texture for the debug overlay on the terrain. It is created again if the size has changed.</summary>
    public RenderTexture GetDebugRenderTexture(int width, int height)
    {
        if (m_DebugRT.Exists() && m_DebugRT.width == width && m_DebugRT.height == height)
            return m_DebugRT;
        Destroy(m_DebugRT);
        return m_DebugRT = new(width, height, 0, GraphicsFormat.R8G8B8A8_UNorm) { name = "DebugTexture" };
    }

    public override void Dispose()
    {
        Destroy(m_DebugRT);
        m_DebugRT = null;
    }

    static void SetUp(PassSetUpContext ctx, ref Data data)
    {
        UberLook.DeclareInputs(ctx);
        data.Fog = Ground.OfFog();
        data.Grid = Ground.OfGrid();
        if (data.Fog.IsThere || data.Grid.IsThere)
            ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture);
        data.Input = ctx.pass.InputTexture(RTNameConst.PrePassOut, InputIDConst.SourceTexture);
        data.Output = ctx.pass.OutputTexture(ctx.graph.CreateOutputOfEffect(PostEffectOutputTex, ctx.pass));
    }

    void Render(PassRenderContext ctx, ref Data data)
    {
        Material material = m_Mat!;
        UberLook.Write(ctx, material, m_Lut, isForDisplay: data.Output.Name == RTNameConst.BackBuffer);
        SetWarFog(material, data.Fog);
        SetSharpening(material, ctx.graph);
        SetAlpha(material);
        SetGrid(ctx, material, data.Grid);
        ctx.pass.DoFullScreenBlit(ctx, material, 0, data.Output, data.Input);
    }

    struct Data
    {
        public ResourceProxy Input;
        public ResourceProxy Output;
        public Ground Fog;
        public Ground Grid;
    }
}
