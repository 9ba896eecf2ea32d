using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

[ScriptApi]
public enum MotionVectorType
{
    /// <summary>Only the movement of the camera is included.</summary>
    Camera = 0,

    /// <summary>Moving objects are drawn with their own motion, too.</summary>
    PerObject = 1,
}

/// <summary>Renders a texture with the motion of each pixel since the previous frame, which later passes read.</summary>
[ScriptApi]
public sealed class RenderFeatureMotionVector : INBRPRenderFeature
{
    static readonly ShaderTagId[] passes = [NBRPShaderTags._MotionVectors];

    /// <summary>
    /// Raised while the motion vector texture is the render target, if <see cref="m_MotionVectorType"/> is
    /// <see cref="MotionVectorType.PerObject"/>. Listeners draw the motion of objects that have no renderer in the scene.
    /// </summary>
    [NoVAzaviz]
    public static event Action<CommandBuffer>? OnDrawMotion;

    readonly SetUpFunc<MotionVectorData> setUp;
    readonly RenderFunc<MotionVectorData> render;
    readonly RenderTargetId[] colors = new RenderTargetId[1];
    readonly LoadAction[] loads = [LoadAction.Load];
    readonly StoreAction[] stores = [StoreAction.Store];

    /// <summary>The material whose first pass calculates the motion caused by the camera.</summary>
    public Material? m_CameraMotionVecotrMat;

    /// <summary>The material that draws the motion of objects whose own materials have no motion vector pass.</summary>
    public Material? m_MotionVectorFallbackMat;
    public MotionVectorType m_MotionVectorType = MotionVectorType.Camera;

    /// <summary>
    /// Whether successive frames are rendered with different subpixel offsets, for effects that combine several frames. TAA
    /// always applies its own offsets, regardless of this value.
    /// </summary>
    public bool m_ApplyJitter = true;

    public RenderFeatureMotionVector() => (setUp, render) = (SetUp, Render);

    public bool ApplyJitter
    {
        get => m_ApplyJitter;
        set => m_ApplyJitter = value;
    }

    public override void PrepareFrame(PassSetUpContext ctx)
    {
        if (!m_ApplyJitter)
            return;
        CameraData camera = ctx.graph.FrameData.cameraData;
        Vector2 offset = JitterUtils.GenerateRandomOffset(ref camera.jitterSampleIndex);
        (camera.jitterX, camera.jitterY) = (offset.x, offset.y);
        // TAA applies its own jitter.
        if (!ctx.graph.HasActiveRenderFeature<RenderFeatureTAA>())
            camera.ProjectionMatrix = JitterUtils.GetJitterProjMat(camera, offset);
    }

    public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context)
    {
        if (m_CameraMotionVecotrMat.Exists())
            graph.AddRenderPass(RenderPassNameConst.MotionVectorPass, InjectPoint.RenderMotionVector, setUp, render);
    }

    void SetUp(PassSetUpContext ctx, ref MotionVectorData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        if (m_MotionVectorType == MotionVectorType.PerObject)
            camera.camera.depthTextureMode |= DepthTextureMode.MotionVectors;
        data.depthInput = ctx.pass.InputTexture(RTNameConst.DepthBuffer);
        data.motionVectorOutput = ctx.pass.OutputTexture(
            ctx.graph.CreateTexture(RTNameConst.CameraMotionVectorOutput, GraphicsFormat.R16G16_SFloat),
            NBRPTextureUsage.Uniform
        );
    }

    void Render(PassRenderContext ctx, ref MotionVectorData data)
    {
        DrawCameraMotionVector(ctx, data);
        if (m_MotionVectorType == MotionVectorType.PerObject)
            DrawDynamicObjectMotionVector(ctx, data);
    }

    void DrawCameraMotionVector(PassRenderContext ctx, in MotionVectorData data)
    {
        CameraData camera = ctx.graph.FrameData.cameraData;
        NBRPRenderUtils.SetReprojection(ctx.cmd, camera);
        Params inputs = ctx.pass.GetParam().Add(InputIDConst.DepthTexture, data.depthInput);
        ctx.pass.DoFullScreenDrawProcedural(ctx, m_CameraMotionVecotrMat!, 0, data.motionVectorOutput, inputs);
    }

    /// <summary>
    /// Draws the motion of moving objects. The scene's depth buffer is bound, so that hidden objects are skipped.
    /// </summary>
    void DrawDynamicObjectMotionVector(PassRenderContext ctx, in MotionVectorData data)
    {
        NBRPRenderingData frame = ctx.graph.FrameData;
        colors[0] = ctx.pass.GetGraphicIdentier(data.motionVectorOutput);
        RenderTargetId depth = ctx.pass.GetGraphicIdentier(data.depthInput);
        ctx.cmd.SetRenderTarget(new TargetBinding(colors, loads, stores, depth, LoadAction.Load, StoreAction.Store));
        ctx.cmd.SetViewProjection(frame.cameraData.ViewMatrix, frame.cameraData.ProjectionMatrix);
        // Rounding can make an object's depth differ slightly from the value in the depth buffer.
        ctx.cmd.SetGlobalDepthBias(-1f, -1f);
        ctx.Execute();
        DrawingSettings drawing = NBRPRenderUtils.CreateDrawingSettings(passes, frame, SortingCriteria.CommonOpaque);
        drawing.perObjectData = PerObjectData.MotionVectors;
        drawing.fallbackMaterial = m_MotionVectorFallbackMat;
        ctx.context.DrawSceneRenderers(frame.cullResult, drawing, NBRPRenderUtils.GetOpaqueFilter(ctx.graph));
        OnDrawMotion?.Invoke(ctx.cmd);
        ctx.cmd.SetGlobalDepthBias(0f, 0f);
        ctx.Execute();
    }

    struct MotionVectorData
    {
        public ResourceProxy depthInput;
        public ResourceProxy motionVectorOutput;
    }
}
