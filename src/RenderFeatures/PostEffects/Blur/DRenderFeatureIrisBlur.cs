/*
 * Blurs the frame in one full-screen pass, from PrePassOut into a separate texture of its own. The
 * pass is added at the iris blur inject point. SetUp stores both handles in IrisBlurData for
 * Render, which reads the volume settings again and writes them to the material just before the
 * blit.
 */
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Renders the blur of <see cref="IrisBlur"/>, which increases towards the edges of the frame.</summary>
[ScriptApi]
public sealed class DRenderFeatureIrisBlur : INBRPRenderFeature
{
    const string passName = "Iris Blur";
    const string texName = "IrisBlurOutput";

    static readonly int params1ID = Shader.PropertyToID("_Params1");
    static readonly int params2ID = Shader.PropertyToID("_Params2");

    readonly RenderFunc<IrisBlurData> render;

    /// <summary>The material whose first pass blurs "_SourceTex".</summary>
    public Material? m_mat;

    public DRenderFeatureIrisBlur() => render = Render;

    static IrisBlur Settings => VolumeManager.stack.GetComponent<IrisBlur>();

    /// <summary>
    /// IrisBlur counts as active only if both its radius and its area size are above zero.
    /// </summary>
    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && m_mat.Exists() && Settings.IsActive();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(passName, (int)DInjectPoint.RenderIrisBlur, SetUp, render);

    static void SetUp(PassSetUpContext ctx, ref IrisBlurData data)
    {
        data.sourceProxy = ctx.pass.InputTexture(RTNameConst.PrePassOut);
        data.outputProxy = ctx.graph.CreateTexture(texName, ctx.graph.GetDescription(), canAsPred: true);
        ctx.pass.OutputTexture(data.outputProxy);
    }

    void Render(PassRenderContext ctx, ref IrisBlurData data)
    {
        IrisBlur settings = Settings;
        // The area size is scaled down by ten, so the default of 8 arrives as 0.8.
        m_mat!.SetVector(params1ID, new(settings.Iteration.value, settings.BlurRadius.value, settings.AreaSize.value * 0.1f, 0f));
        // The size of one screen pixel as a fraction of the screen, for example 1/1920
        // horizontally at a width of 1920.
        m_mat.SetVector(params2ID, new(1f / Screen.width, 1f / Screen.height, 0f, 0f));
        ctx.pass.DoFullScreenBlit(ctx, m_mat, 0, data.outputProxy, data.sourceProxy);
    }

    struct IrisBlurData
    {
        public ResourceProxy sourceProxy;
        public ResourceProxy outputProxy;
    }
}
