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

    /// <summary>
    /// The inject point of the cloud shadows. They are drawn before the color copy, so that refracting objects show them, too.
    /// </summary>
    const int BeforeCopyColorPoint = (int)InjectPoint.RenderCopyColor - 1;

    readonly RenderFunc<Data> render;
    readonly RenderFunc<DummyData> renderClouds;

    /// <summary>The material with two passes: all effects on "_SourceTex", and cloud shadows on opaque objects.</summary>
    public Material? m_Mat;

    /// <summary>
    /// Whether the alpha channel of the frame is preserved, so that the frame can be displayed over other content.
    /// </summary>
    public bool use_alpha;

    /// <summary>An additional color lookup table for display colors, or null.</summary>
    public Texture2D? m_Lut;

    RenderTexture? debugRT;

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
        if (!HasCloudShadows)
            return;
        graph.AddRenderPass(CloudPass, BeforeCopyColorPoint, SetUpClouds, renderClouds);
        graph.AddRenderPass<DummyData>(CloudPassEnd, InjectPoint.RenderPostEffect, PreventCulling, EndClouds);
    }

    /// <summary>Returns the texture for the debug overlay on the terrain. It is created again if the size has changed.</summary>
    public RenderTexture GetDebugRenderTexture(int width, int height)
    {
        if (debugRT.Exists() && debugRT.width == width && debugRT.height == height)
            return debugRT;
        Destroy(debugRT);
        return debugRT = new(width, height, 0, GraphicsFormat.R8G8B8A8_UNorm) { name = "DebugTexture" };
    }

    public override void Dispose()
    {
        Destroy(debugRT);
        debugRT = null;
    }

    static void SetUp(PassSetUpContext ctx, ref Data data)
    {
        UberPostParameters.DeclareInputs(ctx);
        data.Fog = TerrainTexture.CreateForWarFog();
        data.DebugTexture = TerrainTexture.CreateForDebugging();
        if (data.Fog.HasTexture || data.DebugTexture.HasTexture)
            ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture);
        data.Input = ctx.pass.InputTexture(RTNameConst.PrePassOut, InputIDConst.SourceTexture);
        data.Output = ctx.pass.OutputTexture(ctx.graph.CreateEffectOutput(PostEffectOutputTex, ctx.pass));
    }

    void Render(PassRenderContext ctx, ref Data data)
    {
        Material material = m_Mat!;
        UberPostParameters.SetMaterialProperties(ctx, material, m_Lut, isForDisplay: data.Output.Name == RTNameConst.BackBuffer);
        SetWarFog(material, data.Fog);
        SetSharpening(material, ctx.graph);
        SetAlpha(material);
        SetDebugTexture(ctx, material, data.DebugTexture);
        ctx.pass.DoFullScreenBlit(ctx, material, 0, data.Output, data.Input);
    }

    struct Data
    {
        public ResourceProxy Input;
        public ResourceProxy Output;
        public TerrainTexture Fog;
        public TerrainTexture DebugTexture;
    }
}
