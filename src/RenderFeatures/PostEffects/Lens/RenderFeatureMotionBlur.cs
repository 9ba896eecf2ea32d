using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Renders the blur of <see cref="MotionBlur"/>. This is the last effect before the final blit.</summary>
[ScriptApi]
public sealed class RenderFeatureMotionBlur : RenderFeatureVolumeBase<MotionBlur>
{
    const string PassName = "MotionBlur";
    const int BeforeFinalBlitPoint = (int)InjectPoint.RenderFinalBlit - 1;

    static readonly int sourceSize = Shader.PropertyToID("_SourceSize");

    readonly RenderFunc<MotionBlurData> render;

    /// <summary>The material whose first pass blurs "_SourceTex".</summary>
    public Material? m_Mat;

    public RenderFeatureMotionBlur() => render = Render;

    public override bool IsActive(NBRPRenderGraph graph) => base.IsActive(graph) && m_Mat.Exists();

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
        graph.AddRenderPass(PassName, BeforeFinalBlitPoint, SetUp, render);

    /// <summary>
    /// Sets the material's matrices for the movement of the camera since the previous frame. Repeated calls in a frame have the
    /// same result.
    /// </summary>
    public void HandleMotionBlur(NBRPRenderGraph graph)
    {
        CameraData camera = graph.FrameData.cameraData;
        m_Mat!.SetMatrix("_ViewProjM", camera.GetGPUNoJitterProjectionMatrix() * camera.ViewMatrix);
        m_Mat.SetMatrix("_PrevViewProjM", CameraData.GetGPUProjectionMatrix(camera.PreProjectionMatrix) * camera.PreViewMatrix);
        m_Mat.SetFloat("_Intensity", volumeData.intensity.value);
        m_Mat.SetFloat("_Clamp", volumeData.clamp.value);
    }

    static void SetUp(PassSetUpContext ctx, ref MotionBlurData data)
    {
        ctx.pass.InputTexture(RTNameConst.DepthBuffer, InputIDConst.DepthTexture);
        data.input = ctx.pass.InputTexture(RTNameConst.PrePassOut);
        data.output = ctx.pass.OutputTexture(ctx.graph.CreateEffectOutput("MotionBlurOutput", ctx.pass));
    }

    void Render(PassRenderContext ctx, ref MotionBlurData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        HandleMotionBlur(ctx.graph);
        float width = camera.pixelWidth;
        float height = camera.pixelHeight;
        ctx.cmd.SetGlobalVector(sourceSize, new(width, height, 1f / width, 1f / height));
        ctx.pass.DoFullScreenBlit(ctx, m_Mat!, 0, data.output, data.input);
    }

    struct MotionBlurData
    {
        public ResourceProxy input;
        public ResourceProxy output;
    }
}
