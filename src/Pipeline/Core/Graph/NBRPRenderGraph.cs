using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders the frames of one camera. Render features add passes, which declare the resources that they read and write. The graph
/// runs the passes whose results are used, and allocates each texture and buffer only for the time in which it is used.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public partial class NBRPRenderGraph
{
    readonly NBRPRenderFeatureManager features = new();
    (int, int) pixelSize;

    public NBRPRenderGraph()
    {
        PredManager = new(Log);
        RenderTargetManager = new(this);
    }

    /// <summary>Gets the passes of the frame. They are sorted after all features have added their passes.</summary>
    public List<NBRPRenderPass> RenderPasses { get; } = [];
    public NBRPRenderConfig Config { get; private set; } = null!;
    public NBRPRenderingData FrameData { get; private set; } = null!;
    public NBRPRenderResourceManager Resources { get; } = new();
    public NBRPRenderPredManager PredManager { get; }
    public NBRPRenderTargetManager RenderTargetManager { get; }
    public FrameLog Log { get; } = new();

    /// <summary>
    /// Gets or sets the color texture of the scene. The pass that prepares the frame sets this and <see cref="DepthBuffer"/> in
    /// each frame.
    /// </summary>
    public ResourceProxy? ColorBuffer { get; set; }
    public ResourceProxy? DepthBuffer { get; set; }

    /// <summary>Sets the render target of the camera, which passes know as "BackBuffer". Call this before each frame.</summary>
    public void SetUpPersistentResource(RenderTargetId backBuffer) => Resources.ImportTexture(RTNameConst.BackBuffer, backBuffer);

    /// <summary>
    /// Renders one frame. Exceptions are logged and end the frame of this camera only. The caller must execute the command buffer
    /// in any case.
    /// </summary>
    public void Render(RenderContext context, CommandBuffer cmd, NBRPRenderingData renderingData, NBRPRenderConfig renderConfig)
    {
        (FrameData, Config) = (renderingData, renderConfig);
        // Features can render another camera during this frame.
        CommandBuffer? outerBuffer = context.PassBuffer;
        context.PassBuffer = cmd;
        try
        {
            FrameBegin();
            if (!SetUp(context, cmd))
                Log.Error("Set Up Render Graph Error!!");
            else if (!Compile())
                Log.Error("Compile Render Graph Error!!");
            else
                Excute(context, cmd);
        }
        catch (Exception e)
        {
            Log.Error($"Exception Caught: {e}", key: e.Message);
            // Discard the recorded commands, which may cause the error, and reset the depth bias that the failed pass may have
            // set.
            cmd.Clear();
            cmd.SetGlobalDepthBias(0f, 0f);
            renderingData.addtionalCameraData.hasStaticBackground = false;
        }
        finally
        {
            context.PassBuffer = outerBuffer;
            FrameEnd();
        }
    }

    /// <summary>Releases all resources of the graph. Call this when the camera is no longer rendered.</summary>
    public void CleanUp()
    {
        Resources.CleanUp();
        (Config, FrameData, StaticBackgroundBuffer) = (null!, null!, null);
    }

    /// <summary>
    /// Culls passes and determines the lifetime of resources, the synchronization, and the load and store actions of attachments.
    /// </summary>
    protected virtual bool Compile()
    {
        CullRenderPass();
        FindLastUses();
        UpdateSynchronization();
        RenderTargetManager.AnalyzePasses(RenderPasses);
        return true;
    }

    protected virtual void Excute(RenderContext context, CommandBuffer cmd)
    {
        foreach (NBRPRenderPass pass in RenderPasses)
            if (!pass.Culled)
                ExcutePass(pass, context, cmd);
    }

    protected virtual void FrameEnd()
    {
        // Must run before the passes are returned to the pool.
        ReleaseUnusedTextures();
        FrameData.addtionalCameraData.hasStaticBackground &= isFrameComplete;
        foreach (NBRPRenderPass pass in RenderPasses)
            pass.ReturnToPool();
        RenderPasses.Clear();
        Resources.FrameEnd(isFrameComplete);
        PredManager.FrameEnd();
        features.FrameEnd();
        ReturnParams();
        Log.FrameEnd();
        (ColorBuffer, DepthBuffer, tempCount) = (null, null, 0);
        isFrameComplete = true;
    }

    void FrameBegin()
    {
        Log.Context = FrameData.cameraData.camera;
        RenderTargetManager.FrameBegin();
        // After a size change, pooled textures of the previous size are not used again. Free them immediately, because they would
        // accumulate while a window is resized.
        var size = (FrameData.cameraData.camera.pixelWidth, FrameData.cameraData.camera.pixelHeight);
        if (size != pixelSize)
            Resources.ClearPools();
        pixelSize = size;
    }

    bool SetUp(RenderContext context, CommandBuffer cmd)
    {
        features.SetUpRenderFeatures(this, context, cmd, Config);
        SortPasses();
        foreach (NBRPRenderPass pass in RenderPasses)
            pass.SetUp(this);
        return PredManager.ReplacePlaceholders(RenderPasses);
    }

    /// <summary>Sorts the passes by inject point. The sort is stable.</summary>
    void SortPasses()
    {
        // Use insertion sort, because features are listed almost in the order of their passes.
        for (int i = 1; i < RenderPasses.Count; i++)
        {
            NBRPRenderPass pass = RenderPasses[i];
            int index = i;
            for (; index > 0 && RenderPasses[index - 1].InjectPoint > pass.InjectPoint; index--)
                RenderPasses[index] = RenderPasses[index - 1];
            RenderPasses[index] = pass;
        }
        for (int i = 0; i < RenderPasses.Count; i++)
            RenderPasses[i].Index = i;
    }
}
