using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// A step of a camera's frame. Its set-up function declares what it reads and writes; its render function records the work,
/// when the graph finds that somebody needs the result. It belongs to one frame, then it serves again.
/// </summary>
public abstract partial class NBRPRenderPass
{
    public string PassName { get; internal set; } = "";

    /// <summary>See <see cref="NimbraRenderer.InjectPoint"/>.</summary>
    public int InjectPoint { get; internal set; }
    public NBRPRenderGraph Graph { get; internal set; } = null!;

    /// <summary>Run the pass even when nobody needs what it writes.</summary>
    public bool AvoidCull { get; set; }

    /// <summary>Run the pass also in frames that show the stored background of the camera.</summary>
    public bool StaticBackgroundMode_use { get; set; }

    /// <summary>Stands for the settings of a blur. When it changes, a stored background is made anew.</summary>
    public int SettingsHash { get; set; }

    /// <summary>The pass only computes, and may do so beside the drawing.</summary>
    public bool AsyncCompute { get; set; }

    /// <summary>The pass may become one with its neighbours on devices with tile memory.</summary>
    public bool CanMerge { get; set; }

    /// <summary>Somebody needs what the pass writes.</summary>
    public bool Used { get; internal set; }

    public bool Culled => !Used && !AvoidCull;

    /// <summary>What the pass reads.</summary>
    internal List<PassInput> Inputs { get; } = [];

    internal List<ResourceProxy> Outputs { get; } = [];

    /// <summary>What nobody but this pass uses.</summary>
    internal List<ResourceProxy> Internals { get; } = [];

    internal List<ResourceAttachment> ColorBuffers { get; } = [];
    internal ResourceAttachment? DepthBuffer { get; set; }

    /// <summary>What "PrePassOut" means to this pass.</summary>
    internal ResourceProxy? ReplacedProxy { get; set; }

    /// <summary>Where the pass stands among all of the frame.</summary>
    internal int Index { get; set; }

    /// <summary>The pass on the other queue that has to be done first.</summary>
    internal NBRPRenderPass? WaitsFor { get; set; }

    /// <summary>Somebody on the other queue waits for this pass.</summary>
    internal bool NeedsFence { get; set; }
    internal GraphicsFence Fence { get; set; }

    /// <summary>The attachment by which the graph binds the texture for the pass to draw to, if it does.</summary>
    internal ResourceAttachment? AttachmentOf(ResourceProxy handle)
    {
        foreach (ResourceAttachment color in ColorBuffers)
            if (color.handle == handle)
                return color;
        return DepthBuffer?.handle == handle ? DepthBuffer : null;
    }

    public abstract void SetUp(NBRPRenderGraph graph);

    public abstract void Excute(RenderContext context, CommandBuffer cmd);

    public abstract void ReturnToPool();

    public virtual void Reset()
    {
        Inputs.Clear();
        Outputs.Clear();
        Internals.Clear();
        foreach (ResourceAttachment attachment in ColorBuffers)
            NBRPObjectPool<ResourceAttachment>.Return(attachment);
        ColorBuffers.Clear();
        if (DepthBuffer is not null)
            NBRPObjectPool<ResourceAttachment>.Return(DepthBuffer);
        DepthBuffer = null;
        AvoidCull = Used = StaticBackgroundMode_use = AsyncCompute = CanMerge = NeedsFence = false;
        (ReplacedProxy, WaitsFor, SettingsHash) = (null, null, 0);
        Graph = null!;
    }
}

/// <summary>A texture or buffer that a pass reads.</summary>
/// <param name="NameId">The shader property to bind it to before the pass runs, 0 for none.</param>
readonly record struct PassInput(ResourceProxy Handle, int NameId);
