using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Creates the color lookup table from the grading settings of the volumes, such as white balance, contrast, curves and tone
/// mapping. The uber post effect applies the table. If all settings are neutral, no table is created.
/// </summary>
[ScriptApi]
public sealed class RenderFeatureColorGrading : INBRPRenderFeaturePostEffect
{
    static readonly int neutralHash = GradingParameters.GetHash(new VolumeStack());
    static readonly int neutralHashWithoutTonemapping = GradingParameters.GetHashWithoutTonemapping(new VolumeStack());

    /// <summary>
    /// The minimum number of steps for each color channel in the lookup table. With fewer steps, interpolated colors would be
    /// visibly wrong.
    /// </summary>
    const int MinLutSize = 8;

    readonly SetUpFunc<Data> setUp;
    readonly RenderFunc<Data> render;

    /// <summary>The material that creates the lookup table for colors in display range.</summary>
    public Material? m_LutBuilderLdr;

    /// <summary>The material that creates the lookup table for HDR colors, including tone mapping.</summary>
    public Material? m_LutBuilderHdr;

    /// <summary>Gets or sets the number of steps for each color channel in the lookup table. The minimum is 8.</summary>
    [Stored]
    public int m_LutSize
    {
        get;
        set
        {
            Limits.ColorSteps.Check(value);
            field = Math.Max(value, MinLutSize);
        }
    } = 32;

    public RenderFeatureColorGrading() => (setUp, render) = (SetUp, Render);

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        int expectedNeutralHash = IsHdr(graph) ? neutralHash : neutralHashWithoutTonemapping;
        if (
            GetLutBuilder(graph).Exists()
            && !RenderFeatureCombineLut.IsUsed(graph)
            && GetSettingsHash(graph) != expectedNeutralHash
        )
            graph.AddRenderPass(RenderPassNameConst.ColorGradingPass, InjectPoint.RenderColorGrading, setUp, render);
    }

    static bool IsHdr(NBRPRenderGraph graph) => graph.Config.m_GradingMode == ColorGradingMode.HighDynamicRange;

    Material? GetLutBuilder(NBRPRenderGraph graph) => IsHdr(graph) ? m_LutBuilderHdr : m_LutBuilderLdr;

    static int GetSettingsHash(NBRPRenderGraph graph) =>
        IsHdr(graph)
            ? GradingParameters.GetHash(VolumeManager.stack)
            : GradingParameters.GetHashWithoutTonemapping(VolumeManager.stack);

    void SetUp(PassSetUpContext ctx, ref Data data)
    {
        data.Lut = ctx.graph.CreatePersistentTexture(
            RTNameConst.ColorGrading,
            NBRPRenderUtils.GetColorGradingDescription(m_LutSize, IsHdr(ctx.graph)),
            out data.IsNew,
            GetSettingsHash(ctx.graph)
        );
        ctx.pass.OutputTexture(data.Lut);
    }

    void Render(PassRenderContext ctx, ref Data data)
    {
        if (!data.IsNew)
            return;
        Material builder = GetLutBuilder(ctx.graph)!;
        builder.ClearKeywords();
        GradingParameters.SetGrading(builder, VolumeManager.stack, m_LutSize);
        if (IsHdr(ctx.graph))
            GradingParameters.SetTonemappingKeywords(builder, VolumeManager.stack);
        ctx.Blit(data.Lut, builder, 0);
        ctx.Execute();
        ctx.graph.FrameData.isPassRendered[(int)InjectPoint.RenderColorGrading] = true;
    }

    struct Data
    {
        public ResourceProxy Lut;
        public bool IsNew;
    }
}
