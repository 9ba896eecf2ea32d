using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Renders the frames of one camera: features add passes, the passes declare what they read and write, and the graph runs
/// those whose results are needed, with textures and buffers that exist only as long as somebody uses them.
/// </summary>
public partial class NBRPRenderGraph
{
    readonly NBRPRenderFeatureManager features = new();

    public NBRPRenderGraph() => RenderTargetManager = new(this);

    /// <summary>The passes of the frame; ordered once all features have added theirs.</summary>
    public List<NBRPRenderPass> RenderPasses { get; } = [];
    public NBRPRenderConfig Config { get; private set; } = null!;
    public NBRPRenderingData FrameData { get; private set; } = null!;
    public NBRPRenderResourceManager Resources { get; } = new();
    public NBRPRenderPredManager PredManager { get; } = new();
    public NBRPRenderTargetManager RenderTargetManager { get; }

    /// <summary>The picture of the scene and its depth, set for each frame by the pass that prepares it.</summary>
    public ResourceProxy? ColorBuffer { get; set; }
    public ResourceProxy? DepthBuffer { get; set; }

    /// <summary>The stored picture behind a camera that does not move; stays from frame to frame.</summary>
    public ResourceProxy? StaticBackgroundBuffer { get; set; }

    /// <summary>Tells where the camera's picture goes, under the name "BackBuffer"; before every frame.</summary>
    public void SetUpPersistentResource(RenderTargetId backBuffer) => Resources.ImportTexture(RTNameConst.BackBuffer, backBuffer);

    /// <summary>
    /// Renders one frame. A fault in it is logged and ends this camera's frame; it never reaches the caller, who executes
    /// the command buffer in any case.
    /// </summary>
    public void Render(
        RenderContext context,
        CommandBuffer cmd,
        NBRPRenderingData renderingData,
        NBRPRenderConfig renderConfig
    ) => throw new NotImplementedException();

    /// <summary>The camera is gone: frees everything that its frames have left behind.</summary>
    public void CleanUp() => throw new NotImplementedException();
}
