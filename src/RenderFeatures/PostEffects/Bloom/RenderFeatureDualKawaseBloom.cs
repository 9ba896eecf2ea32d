/*
 * Extracts the bright areas at half size, downsamples them repeatedly, and upsamples the smallest
 * result step by step into BloomOutput. The blur comes from the resampling itself, so each level
 * needs one texture per direction and no separate blur passes. SetUp fills DualKawaseBloomData
 * with handles and the level count, and Render follows the same indices.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders a wide bloom at low cost with the dual Kawase blur. Each level requires five texture reads for downsampling and
/// eight for upsampling.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureDualKawaseBloom : INBRPRenderFeaturePostEffect
{
    static readonly string[] downNames = BloomSettings.CreateNames("DualKawaseBloomDown", BloomSettings.MaxLevels);
    static readonly string[] upNames = BloomSettings.CreateNames("DualKawaseBloomUp", BloomSettings.MaxLevels);

    readonly RenderFunc<DualKawaseBloomData> render;

    /// <summary>The material with three passes: bright areas, downsampling, and upsampling.</summary>
    public Material? m_Mat;

    /// <summary>
    /// The delegate is bound to this instance, so that Render can read m_Mat, and is reused for
    /// every pass that is added.
    /// </summary>
    public RenderFeatureDualKawaseBloom() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && m_Mat.Exists() && BloomSettings.IsModeActive(BloomMode.DualKawaseBloom);

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(RenderPassNameConst.DualKawaseBloom, (int)PostEffectInjectPoint.DualKawaseBloom, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref DualKawaseBloomData data)
    {
        int skippedLevels = BloomSettings.Current.skipIterations.value;
        // The limit of 16 is cut to BloomSettings.MaxLevels, which keeps the indices within
        // LevelHandles and the name arrays. Levels is therefore 1 to 11. For 1920x1080 and one
        // skipped level it is 8 - 1 - 1 = 6, with scales from 1/4 to 1/128.
        data.Levels = BloomSettings.CountLevels(ctx.graph.FrameData.cameraData, skippedLevels, 16) - 1;
        TextureDesc half = ctx.graph.GetDescription(0.5f);
        data.Bright = ctx.graph.CreateInternalTexture(RTNameConst.DualKawaseFilter, half, ctx.pass);
        for (int i = 0; i < data.Levels; i++)
        {
            TextureDesc level = ctx.graph.GetDescription(1f / (4 << i));
            data.Down[i] = ctx.graph.CreateInternalTexture(downNames[i], level, ctx.pass);
            // The smallest level gets no Up texture, because upsampling starts by reading its Down
            // texture.
            if (i < data.Levels - 1)
                data.Up[i] = ctx.graph.CreateInternalTexture(upNames[i], level, ctx.pass);
        }
        data.Input = ctx.pass.InputTexture(RTNameConst.PrePassOut);
        data.Output = ctx.pass.OutputTexture(ctx.graph.CreateTexture(RTNameConst.BloomOutput, half));
    }

    void Render(PassRenderContext ctx, ref DualKawaseBloomData data)
    {
        Material material = m_Mat!;
        Bloom bloom = BloomSettings.Current;
        BloomSettings.SetMaterialProperties(material, bloom);
        // Must be set in addition to the common properties, as SetMaterialProperties does not pass
        // the blur radius.
        material.SetFloat(ShaderPropertyID._BlommOffset, bloom.blurRadius.value);
        ctx.pass.DoFullScreenBlit(ctx, material, 0, data.Bright, data.Input);
        for (int i = 0; i < data.Levels; i++)
            ctx.pass.DoFullScreenBlit(ctx, material, 1, data.Down[i], i == 0 ? data.Bright : data.Down[i - 1]);
        ResourceProxy smallerLevel = data.Down[data.Levels - 1];
        // Each step reads only the result of the previous one, unlike RenderFeatureBloom, which
        // also mixes in the larger level. With six levels, Down[5] goes to Up[4], and so on to
        // Up[0] and finally Output.
        for (int i = data.Levels - 2; i >= -1; i--)
        {
            ResourceProxy output = i < 0 ? data.Output : data.Up[i];
            ctx.pass.DoFullScreenBlit(ctx, material, 2, output, smallerLevel);
            smallerLevel = output;
        }
    }

    struct DualKawaseBloomData
    {
        public LevelHandles Down;
        public LevelHandles Up;
        public ResourceProxy Bright;
        public ResourceProxy Output;
        public ResourceProxy Input;
        public int Levels;
    }
}
