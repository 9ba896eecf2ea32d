/*
 * Blurs the frame by shrinking it through a chain of ever smaller textures and enlarging it again
 * step by step. AddRenderPasses registers a single pass: SetUp declares its textures and stores
 * their handles in DualKawaseData, and Render follows those handles down and up the chain. Radius
 * and strength do not travel in that struct; Render takes them from volumeData itself.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders the blur of <see cref="DualKawaseBlur"/> by downsampling the frame in several steps and upsampling it again.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureDualKawaseBlur : RenderFeatureVolumeBase<DualKawaseBlur>
{
    const int MaxLevels = 6;

    static readonly string[] downNames = BloomSettings.CreateNames("DualKawaseDown", MaxLevels);
    static readonly string[] upNames = BloomSettings.CreateNames("DualKawaseUp", MaxLevels);
    static readonly int offset = Shader.PropertyToID("_Offset");
    static readonly int sharp = Shader.PropertyToID("_SharpTex");
    static readonly int strength = Shader.PropertyToID("_Strength");

    readonly RenderFunc<DualKawaseData> render;

    /// <summary>The material with three passes: downsampling, upsampling, and the last upsampling step.</summary>
    public Material? m_DualKawaseMat;

    public RenderFeatureDualKawaseBlur() => render = Render;

    /// <summary>
    /// The material test is what lets Render use m_DualKawaseMat without checking for null.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && m_DualKawaseMat.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(RenderPassNameConst.DualKawaseBlur, (int)DInjectPoint.RenderDualKawaseBlur, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref DualKawaseData data)
    {
        ctx.pass.SettingsHash = volumeData.GetValueHash();
        // Must be from 1 to MaxLevels: Render reads Down[Levels - 1], and the texture names are
        // created for MaxLevels levels.
        data.Levels = volumeData.blurPasses.value;
        data.Input = ctx.pass.InputTexture(RTNameConst.PrePassOut);
        data.Output = ctx.pass.OutputTexture(ctx.graph.CreateEffectOutput(RTNameConst.DualKawaseBlurOutput, ctx.pass));
        for (int i = 0; i < data.Levels; i++)
        {
            // The scale is 1/2 for level 0, 1/4 for level 1 and 1/8 for level 2. The smallest
            // level gets no Up texture, because upsampling starts from its Down texture.
            TextureDesc level = ctx.graph.GetDescription(1f / (2 << i));
            data.Down[i] = ctx.graph.CreateInternalTexture(downNames[i], level, ctx.pass);
            if (i < data.Levels - 1)
                data.Up[i] = ctx.graph.CreateInternalTexture(upNames[i], level, ctx.pass);
        }
    }

    void Render(PassRenderContext ctx, ref DualKawaseData data)
    {
        Material material = m_DualKawaseMat!;
        material.SetFloat(offset, volumeData.blurRadius.value);
        material.SetFloat(strength, volumeData.Enable.blendFactor);
        for (int i = 0; i < data.Levels; i++)
            ctx.pass.DoFullScreenBlit(ctx, material, 0, data.Down[i], i == 0 ? data.Input : data.Down[i - 1]);
        // With three levels, the loop draws Down[2] to Up[1] and Up[1] to Up[0], and the last pass
        // reads Up[0]. With one level, the loop is skipped and the last pass reads Down[0].
        ResourceProxy smallerLevel = data.Down[data.Levels - 1];
        for (int i = data.Levels - 2; i >= 0; i--)
        {
            ctx.pass.DoFullScreenBlit(ctx, material, 1, data.Up[i], smallerLevel);
            smallerLevel = data.Up[i];
        }
        Params outputParams = ctx.pass.GetParam().Add(InputIDConst.SourceTexture, smallerLevel).Add(sharp, data.Input);
        ctx.pass.DoFullScreenBlit(ctx, material, 2, data.Output, outputParams);
    }

    struct DualKawaseData
    {
        public LevelHandles Down;
        public LevelHandles Up;
        public ResourceProxy Output;
        public ResourceProxy Input;
        public int Levels;
    }
}
