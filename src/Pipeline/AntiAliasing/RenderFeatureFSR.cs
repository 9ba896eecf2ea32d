using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Renders the scene at a lower resolution and upscales the finished frame with an edge-preserving filter.</summary>
[ScriptApi]
public sealed class RenderFeatureFSR : INBRPRenderFeature
{
    const string PassName = "FSR";

    static readonly int input = Shader.PropertyToID("InputTexture");
    static readonly int easu = Shader.PropertyToID("EASUTexture");

    readonly SetUpFunc<FSRData> setUp;
    readonly RenderFunc<FSRData> render;

    /// <summary>The material with three passes: edge-adaptive upscaling, sharpening, and simplified upscaling.</summary>
    public Material? m_mat;

    /// <summary>The upscaling factor before it is clamped to the supported range. See <see cref="Scale"/>.</summary>
    public float m_scale = 1f;
    public bool m_simplified = true;
    public bool m_sharpen = true;

    public RenderFeatureFSR() => (setUp, render) = (SetUp, Render);

    /// <summary>
    /// Gets or sets the upscaling factor: the width of the finished frame divided by the width of the rendered scene. The
    /// returned value is clamped to the supported range.
    /// </summary>
    public float Scale
    {
        get => Math.Clamp(m_scale, 1f / NBRPRenderConfig.MaxScale, 1f / NBRPRenderConfig.MinScale);
        set => m_scale = value;
    }

    public override bool WritesBackBuffer => true;

    public override bool IsActive(NBRPRenderGraph graph) =>
        base.IsActive(graph) && !graph.FrameData.cameraData.drawsOverOthers && m_mat.Exists() && m_scale > 0f;

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        CameraData camera = graph.FrameData.cameraData;
        (camera.pixelWidth, camera.pixelHeight) = (GetReducedSize(camera.pixelWidth), GetReducedSize(camera.pixelHeight));
        graph.AddRenderPass(PassName, InjectPoint.RenderFSR, setUp, render);

        float GetReducedSize(float pixels) => MathF.Max(MathF.Truncate(pixels / Scale), 1f);
    }

    void SetUp(PassSetUpContext ctx, ref FSRData data)
    {
        bool isStored = ctx.graph.CanStoreBackground;
        TextureDesc desc = ctx.graph.GetDescription(isStored ? Scale : 1f);
        data.input = ctx.pass.InputTexture(RTNameConst.PrePassOut);
        if (isStored)
            data.output = ctx.pass.OutputTexture(RTNameConst.StaticBackgroundBuffer, NBRPTextureUsage.Uniform);
        else if (ctx.graph.HasActiveRenderFeature<RenderFeatureSrgbConvertBlit>())
            data.output = ctx.pass.OutputTexture(ctx.graph.CreateTexture("fsrOutputTex", desc, canAsPred: true));
        else
        {
            data.output = ctx.pass.OutputTexture(RTNameConst.BackBuffer, NBRPTextureUsage.Uniform);
            Camera camera = ctx.graph.FrameData.cameraData.camera;
            (desc.width, desc.height) = (camera.pixelWidth, camera.pixelHeight);
        }
        RenderTextureDescription description = desc.GetDescriptor();
        data.size = new(description.width, description.height);
        if (m_sharpen)
            data.easu = ctx.graph.CreateInternalTexture("EASU_Tex", desc, ctx.pass);
    }

    void Render(PassRenderContext ctx, ref FSRData data)
    {
        SetupFSRParam(ctx.graph.FrameData.cameraData, data.size);
        Params source = ctx.pass.GetParam().Add(input, data.input);
        ctx.pass.DoFullScreenBlit(ctx, m_mat!, m_simplified ? 2 : 0, m_sharpen ? data.easu : data.output, source);
        if (m_sharpen)
            ctx.pass.DoFullScreenBlit(ctx, m_mat!, 1, data.output, ctx.pass.GetParam().Add(easu, data.easu));
    }

    /// <summary>Sets the mapping from output pixels to input pixels, and the texel sizes.</summary>
    void SetupFSRParam(CameraData camera, Vector2 output)
    {
        var (width, height) = (camera.pixelWidth, camera.pixelHeight);
        var (x, y) = (width / output.x, height / output.y);
        m_mat!.SetVector("u_Con0", new(x, y, 0.5f * x - 0.5f, 0.5f * y - 0.5f));
        m_mat.SetVector("u_Con1", new(1f / width, 1f / height, 1f / width, -1f / height));
        m_mat.SetVector("u_Con2", new(-1f / width, 2f / height, 1f / width, 2f / height));
        m_mat.SetVector("u_Con3", new(0f, 4f / height, 1f / output.x, 1f / output.y));
    }

    struct FSRData
    {
        public ResourceProxy easu;
        public ResourceProxy output;
        public ResourceProxy input;
        public Vector2 size;
    }
}
