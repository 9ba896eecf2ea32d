/*
 * Blurs the frame by repeating a horizontal and a vertical pass, then copies the result to the
 * output. FindSettings takes the values from whichever of two volume components is active. It is
 * called anew at each stage: IsActive uses it to decide whether to draw, SetUp to hash the values,
 * and Render to draw with them. SetUp passes only texture handles to Render, in GaussianBlurData.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Renders the Gaussian blur of <see cref="GaussianBlur"/> or <see cref="GaussBlur"/>.</summary>
[ScriptApi]
public sealed class RenderFeatureGaussianBlur : INBRPRenderFeaturePostEffect
{
    readonly RenderFunc<GaussianBlurData> render;

    /// <summary>The material with three passes: copy, horizontal blur, and vertical blur.</summary>
    public Material? m_GaussianMat;

    public RenderFeatureGaussianBlur() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && m_GaussianMat.Exists() && FindSettings() is not null;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(RenderPassNameConst.GaussianPass, (int)DInjectPoint.RenderGaussianBlur, SetUp, render);

    /// <summary>
    /// Returns the radius of the first iteration, the number of iterations, and the strength from 0 to 1. Null if no volume has
    /// enabled the blur.
    /// </summary>
    internal static (float Spread, int Iterations, float Weight)? FindSettings()
    {
        // GaussianBlur wins if both components are active. The var pattern matches any value, so
        // IsActive alone decides. Each step of DownSampleNum halves the radius: a spread of 4 with
        // 2 steps gives 1. The textures are not made smaller.
        if (VolumeManager.stack.GetComponent<GaussianBlur>() is var settings && settings.IsActive())
            return (
                settings.BlurSpreadSize.value / (1 << settings.DownSampleNum.value),
                settings.BlurIterations.value,
                settings.EnableParameter.blendFactor
            );
        if (VolumeManager.stack.GetComponent<GaussBlur>() is var scriptSettings && scriptSettings.IsActive())
            return (
                scriptSettings.blurSpreadSize.value / (1 << scriptSettings.downSampleNum.value),
                scriptSettings.blurIterations.value,
                scriptSettings.m_IsActive.blendFactor
            );
        return null;
    }

    static void SetUp(PassSetUpContext ctx, ref GaussianBlurData data)
    {
        // The hash of the nullable tuple covers radius, iterations and strength, which are all the
        // settings that Render uses.
        ctx.pass.SettingsHash = FindSettings().GetHashCode();
        data.input = ctx.pass.InputTexture(RTNameConst.PrePassOut);
        data.output = ctx.pass.OutputTexture(ctx.graph.CreateEffectOutput(RTNameConst.GaussianOutput, ctx.pass));
        TextureDesc desc = ctx.graph.GetDescription();
        data.m_temporaryColorTexture01 = ctx.graph.CreateInternalTexture("m_temporaryColorTexture01", desc, ctx.pass);
        data.m_temporaryColorTexture02 = ctx.graph.CreateInternalTexture("m_temporaryColorTexture02", desc, ctx.pass);
    }

    void Render(PassRenderContext ctx, ref GaussianBlurData data)
    {
        Material material = m_GaussianMat!;
        ResourceProxy source = data.input;
        var (spread, iterations, weight) = FindSettings()!.Value;
        // With a spread of 1, a weight of 0.5 and three iterations, the radii are 0.5, 1 and 1.5.
        // Two temporary textures are enough, because no pass reads the texture it writes. Without
        // iterations, source is still the input and the final copy returns the frame unblurred.
        for (int i = 0; i < iterations; i++)
        {
            // The radius increases with each iteration.
            material.SetFloat(ShaderPropertyID._DownSampleValue, (spread + i) * weight);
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
