using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// A render pass of a camera's frame. The set-up function declares the inputs and outputs. The render function records the
/// commands; it only runs if the result is used. Passes are pooled and return to the pool at the end of the frame.
/// </summary>
public abstract partial class NBRPRenderPass
{
    public string PassName { get; internal set; } = "";

    /// <summary>Gets the point of the frame at which the pass runs. See <see cref="NimbraRenderer.InjectPoint"/>.</summary>
    public int InjectPoint { get; internal set; }
    public NBRPRenderGraph Graph { get; internal set; } = null!;

    /// <summary>Gets or sets whether the pass runs even if its outputs are not used.</summary>
    public bool AvoidCull { get; set; }

    /// <summary>Gets or sets whether the pass also runs in frames that display the stored background of the camera.</summary>
    public bool StaticBackgroundMode_use { get; set; }

    /// <summary>
    /// Gets or sets a hash of the settings of an effect that is applied to the finished frame. If the hash changes, a stored
    /// background is drawn again.
    /// </summary>
    public int SettingsHash { get; set; }

    /// <summary>Gets or sets whether the pass contains only compute work and may run on the asynchronous compute queue.</summary>
    public bool AsyncCompute { get; set; }

    /// <summary>Gets or sets whether the pass may be merged with adjacent passes on GPUs with tile memory.</summary>
    public bool CanMerge { get; set; }

    /// <summary>Gets whether this frame needs the results of the pass.</summary>
    public bool Used { get; internal set; }

    public bool Culled => !Used && !AvoidCull;

    /// <summary>Gets the textures and buffers that the pass reads.</summary>
    internal List<PassInput> Inputs { get; } = [];

    internal List<ResourceProxy> Outputs { get; } = [];

    /// <summary>Gets the resources that only this pass uses.</summary>
    internal List<ResourceProxy> Internals { get; } = [];

    internal List<ResourceAttachment> ColorBuffers { get; } = [];
    internal ResourceAttachment? DepthBuffer { get; set; }

    /// <summary>Gets or sets the texture to which "PrePassOut" refers in this pass, or null.</summary>
    internal ResourceProxy? ReplacedProxy { get; set; }

    /// <summary>Gets or sets the index of the pass in the sorted frame.</summary>
    internal int Index { get; set; }

    /// <summary>Gets or sets the pass on the other queue that must finish before this pass starts, or null.</summary>
    internal NBRPRenderPass? AwaitedPass { get; set; }

    /// <summary>Gets or sets whether a pass on the other queue waits for this pass.</summary>
    internal bool NeedsFence { get; set; }
    internal GraphicsFence Fence { get; set; }

    /// <summary>Returns the attachment with which the graph binds a texture as a render target of this pass, or null.</summary>
    internal ResourceAttachment? FindAttachment(ResourceProxy handle)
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
        (ReplacedProxy, AwaitedPass, SettingsHash) = (null, null, 0);
        Graph = null!;
    }
}

/// <summary>A texture or buffer that a pass reads.</summary>
/// <param name="NameId">The ID of the shader property to which the resource is bound before the pass runs, or 0.</param>
readonly record struct PassInput(ResourceProxy Handle, int NameId);
