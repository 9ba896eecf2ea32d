using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The even blur of <see cref="GaussianBlur"/>.</summary>
[ScriptApi]
public sealed class RenderFeatureGaussianBlur : RenderFeatureVolumeBase<GaussianBlur>
{
    const int Point = 9002;

    readonly RenderFunc<GaussianBlurData> render;

    /// <summary>Passes: copy, to the sides, up and down.</summary>
    public Material? m_GaussianMat;

    public RenderFeatureGaussianBlur() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && m_GaussianMat.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(RenderPassNameConst.GaussianPass, Point, SetUp, render);

    /// <summary>How far a round reaches.</summary>
    internal static float SpreadOf(GaussianBlur settings, int round) =>
        settings.BlurSpreadSize.value / (1 << settings.DownSampleNum.value) + round;

    static void SetUp(PassSetUpContext ctx, ref GaussianBlurData data)
    {
        data.input = ctx.pass.InputTexture(RTNameConst.PrePassOut);
        data.output = ctx.pass.OutputTexture(ctx.graph.CreateOutputOfEffect(RTNameConst.GaussianOutput, ctx.pass));
        TextureDesc desc = ctx.graph.GetDescription();
        data.m_temporaryColorTexture01 = ctx.graph.CreateInternalTexture("m_temporaryColorTexture01", desc, ctx.pass);
        data.m_temporaryColorTexture02 = ctx.graph.CreateInternalTexture("m_temporaryColorTexture02", desc, ctx.pass);
    }

    void Render(PassRenderContext ctx, ref GaussianBlurData data)
    {
        Material material = m_GaussianMat!;
        ResourceProxy source = data.input;
        for (int i = 0; i < volumeData.BlurIterations.value; i++)
        {
            material.SetFloat(ShaderPropertyID._DownSampleValue, SpreadOf(volumeData, i));
            ctx.pass.DoFullScreenBlit(ctx, material, 1, data.m_temporaryColorTexture01, source);
            ctx.pass.DoFullScreenBlit(ctx, material, 2, data.m_temporaryColorTexture02, data.m_temporaryColorTexture01);
            source = data.m_temporaryColorTexture02;
        }
        ctx.pass.DoFullScreenBlit(ctx, material, 0, data.output, source);
    }

    struct GaussianBlurData
    {
        public ResourceProxy input;
        public ResourceProxy output;
        public ResourceProxy m_temporaryColorTexture01;
        public ResourceProxy m_temporaryColorTexture02;
    }
}
