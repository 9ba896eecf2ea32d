/*
 * Extracts the bright areas of the frame at half size, blurs them down a chain of ever smaller
 * textures, and merges the chain back up into BloomOutput. SetUp declares the textures and stores
 * their handles and the level count in BloomData, which Render then reads, so both must agree on
 * the indices. The settings come from the volume stack through BloomSettings, which also decides
 * whether this mode is the selected one.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Renders bloom with a separable blur at each level: first horizontal, then vertical.</summary>
[ScriptApi]
public sealed class RenderFeatureBloom : INBRPRenderFeaturePostEffect
{
    /// <summary>
    /// Counts the half-size texture too, so at most three blurred levels follow it.
    /// </summary>
    const int MaxLevels = 4;

    static readonly string[] horizontalNames = BloomSettings.CreateNames("BloomHorizontal", BloomSettings.MaxLevels);
    static readonly string[] verticalNames = BloomSettings.CreateNames("BloomVertical", BloomSettings.MaxLevels);

    /// <summary>
    /// Created once in the constructor, because converting the instance method at each
    /// AddRenderPass call would allocate a new delegate.
    /// </summary>
    readonly RenderFunc<BloomData> render;

    /// <summary>
    /// The material with four passes: bright areas, horizontal blur, vertical blur, and combining a level with the next smaller
    /// one.
    /// </summary>
    public Material? m_Mat;

    public RenderFeatureBloom() => render = Render;

    /// <summary>
    /// The material check is what allows Render to use m_Mat without testing it for null.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && m_Mat.Exists() && BloomSettings.IsModeActive(BloomMode.Bloom);

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(RenderPassNameConst.BloomPass, (int)PostEffectInjectPoint.RenderBloom, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref BloomData data)
    {
        int skippedLevels = BloomSettings.Current.skipIterations.value;
        // CountLevels returns 2 to 4, so Levels is 1 to 3 and the index Levels - 1 in Render is
        // valid. For 1920x1080 and one skipped level, 8 - 1 is limited to 4, which leaves 3.
        data.Levels = BloomSettings.CountLevels(ctx.graph.FrameData.cameraData, skippedLevels, MaxLevels) - 1;
        TextureDesc half = ctx.graph.GetDescription(0.5f);
        data.Bright = ctx.graph.CreateInternalTexture(RTNameConst.BloomFilter, half, ctx.pass);
        for (int i = 0; i < data.Levels; i++)
        {
            // Gives 1/4, 1/8 and 1/16 of the camera's size for i = 0, 1 and 2.
            TextureDesc level = ctx.graph.GetDescription(1f / (4 << i));
            data.Horizontal[i] = ctx.graph.CreateInternalTexture(horizontalNames[i], level, ctx.pass);
            data.Vertical[i] = ctx.graph.CreateInternalTexture(verticalNames[i], level, ctx.pass);
        }
        data.Input = ctx.pass.InputTexture(RTNameConst.PrePassOut);
        data.Output = ctx.pass.OutputTexture(ctx.graph.CreateTexture(RTNameConst.BloomOutput, half));
    }

    void Render(PassRenderContext ctx, ref BloomData data)
    {
        Material material = m_Mat!;
        BloomSettings.SetMaterialProperties(material, BloomSettings.Current);
        ctx.pass.DoFullScreenBlit(ctx, material, 0, data.Bright, data.Input);
        for (int i = 0; i < data.Levels; i++)
        {
            ctx.pass.DoFullScreenBlit(ctx, material, 1, data.Horizontal[i], i == 0 ? data.Bright : data.Vertical[i - 1]);
            ctx.pass.DoFullScreenBlit(ctx, material, 2, data.Vertical[i], data.Horizontal[i]);
        }
        // The horizontal textures are free again and can be reused for upsampling.
        ResourceProxy smallerLevel = data.Vertical[data.Levels - 1];
        // Goes from small to large. With three levels, Vertical[2] and Vertical[1] give
        // Horizontal[1], that and Vertical[0] give Horizontal[0], and the step at -1 combines it
        // with Bright into Output. With one level, only the step at -1 runs.
        for (int i = data.Levels - 2; i >= -1; i--)
        {
            ResourceProxy output = i < 0 ? data.Output : data.Horizontal[i];
            Params inputs = ctx
                .pass.GetParam()
                .Add(InputIDConst.SourceTexLowMip, smallerLevel)
                .Add(InputIDConst.SourceTexture, i < 0 ? data.Bright : data.Vertical[i]);
            ctx.pass.DoFullScreenBlit(ctx, material, 3, output, inputs);
            smallerLevel = output;
        }
    }

    struct BloomData
    {
        public LevelHandles Horizontal;
        public LevelHandles Vertical;
        public ResourceProxy Bright;
        public ResourceProxy Output;
        public ResourceProxy Input;

        /// <summary>The number of levels, excluding the one with half the camera's size.</summary>
        public int Levels;
    }
}
