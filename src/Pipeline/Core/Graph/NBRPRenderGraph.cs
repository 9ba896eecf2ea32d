using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders the frames of one camera: features add passes, the passes declare what they read and write, and the graph runs
/// those whose results are needed, with textures and buffers that exist only as long as somebody uses them.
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

    /// <summary>The passes of the frame; ordered once all features have added theirs.</summary>
    public List<NBRPRenderPass> RenderPasses { get; } = [];
    public NBRPRenderConfig Config { get; private set; } = null!;
    public NBRPRenderingData FrameData { get; private set; } = null!;
    public NBRPRenderResourceManager Resources { get; } = new();
    public NBRPRenderPredManager PredManager { get; }
    public NBRPRenderTargetManager RenderTargetManager { get; }
    public FrameLog Log { get; } = new();

    /// <summary>The picture of the scene and its depth, set for each frame by the pass that prepares it.</summary>
    public ResourceProxy? ColorBuffer { get; set; }
    public ResourceProxy? DepthBuffer { get; set; }

    /// <summary>Tells where the camera's picture goes, under the name "BackBuffer"; before every frame.</summary>
    public void SetUpPersistentResource(RenderTargetId backBuffer) => Resources.ImportTexture(RTNameConst.BackBuffer, backBuffer);

    /// <summary>
    /// Renders one frame. A fault in it is logged and ends this camera's frame; it never reaches the caller, who executes
    /// the command buffer in any case.
    /// </summary>
    public void Render(RenderContext context, CommandBuffer cmd, NBRPRenderingData renderingData, NBRPRenderConfig renderConfig)
    {
        (FrameData, Config) = (renderingData, renderConfig);
        // A feature can render another camera in turn.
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
            Log.Error($"Exception Caught: {e}", about: e.Message);
            // What has failed would fail again, and what it has set for its own draws may still hold.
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

    /// <summary>The camera is gone: frees everything that its frames have left behind.</summary>
    public void CleanUp()
    {
        Resources.CleanUp();
        (Config, FrameData, StaticBackgroundBuffer) = (null!, null!, null);
    }

    /// <summary>Finds out what has to run, in which order, and what happens to the attachments.</summary>
    protected virtual bool Compile()
    {
        CullRenderPass();
        FindLastUses();
        UpdateSynchronization();
        RenderTargetManager.Analysis(RenderPasses);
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
        // It looks at the passes that have run.
        FreeForgotten();
        FrameData.addtionalCameraData.hasStaticBackground &= isPictureWhole;
        foreach (NBRPRenderPass pass in RenderPasses)
            pass.ReturnToPool();
        RenderPasses.Clear();
        Resources.FrameEnd(isPictureWhole);
        PredManager.FrameEnd();
        features.FrameEnd();
        ReturnParams();
        Log.FrameEnd();
        (ColorBuffer, DepthBuffer, tempCount) = (null, null, 0);
        isPictureWhole = true;
    }

    void FrameBegin()
    {
        Log.Context = FrameData.cameraData.camera;
        RenderTargetManager.FrameBegin();
        // Nobody will ask for the textures of another size again, and while a window is resized they add up.
        var size = (FrameData.cameraData.camera.pixelWidth, FrameData.cameraData.camera.pixelHeight);
        if (size != pixelSize)
            Resources.FreeUnused();
        pixelSize = size;
    }

    bool SetUp(RenderContext context, CommandBuffer cmd)
    {
        features.SetUpRenderFeatures(this, context, cmd, Config);
        SortPasses();
        foreach (NBRPRenderPass pass in RenderPasses)
            pass.SetUp(this);
        return PredManager.Replace(RenderPasses);
    }

    /// <summary>By inject point; those at one point stay in the order in which they were added.</summary>
    void SortPasses()
    {
        // Features stand nearly in the order of their passes, so little is moved.
        for (int i = 1; i < RenderPasses.Count; i++)
        {
            NBRPRenderPass pass = RenderPasses[i];
            int place = i;
            for (; place > 0 && RenderPasses[place - 1].InjectPoint > pass.InjectPoint; place--)
                RenderPasses[place] = RenderPasses[place - 1];
            RenderPasses[place] = pass;
        }
        for (int i = 0; i < RenderPasses.Count; i++)
            RenderPasses[i].Index = i;
    }
}
