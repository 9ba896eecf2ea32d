using Engine;

namespace NimbraRenderer;

/// <summary>
/// A handle of a texture or compute buffer in the render graph. The actual resource exists from the first pass that writes to
/// it until the last pass that uses it. Persistent resources are kept for the following frames. Handles are valid for one
/// frame, or for the lifetime of the graph if the resource is persistent.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public abstract class ResourceProxy
{
    /// <summary>
    /// Gets the placeholder for the output of the preceding effect, "PrePassOut". The graph replaces it with the actual texture.
    /// </summary>
    public static ResourceProxy PrePassOutProxy { get; } = new TextureResource { Name = RTNameConst.PrePassOut };

    public abstract ResourceType Type { get; }
    public string Name { get; internal set; } = "";

    /// <summary>Gets whether the resource keeps its content between frames.</summary>
    public bool IsPersistent { get; internal set; }

    /// <summary>Gets whether only one pass uses the resource.</summary>
    public bool IsInternal { get; internal set; }

    /// <summary>Gets or sets whether a pass overwrites the entire content. The render graph does not use this value.</summary>
    public bool IsOverwrite { get; set; }

    /// <summary>Gets the passes of this frame that write to the resource, in order.</summary>
    internal List<NBRPRenderPass> WritePasses { get; } = [];

    /// <summary>Gets or sets whether the content is used, so that the passes that write to the resource must run.</summary>
    internal bool IsNeeded { get; set; }

    /// <summary>Gets the index of the last pass that uses the resource, excluding culled passes. -1 if there is none.</summary>
    internal int LastUse { get; private set; }

    /// <summary>Gets the index of the last pass that reads the content written by earlier passes, or -1.</summary>
    internal int LastRead { get; private set; }

    /// <summary>Gets or sets whether an attachment of an earlier pass in this frame uses the resource.</summary>
    internal bool WasAttached { get; set; }

    /// <summary>
    /// Gets or sets whether the texture is only used as a render target and its content is never needed after a pass.
    /// </summary>
    internal bool CanBeMemoryLess { get; set; }

    internal void MarkUsed(int passIndex) => LastUse = Math.Max(LastUse, passIndex);

    internal void MarkRead(int passIndex)
    {
        MarkUsed(passIndex);
        LastRead = Math.Max(LastRead, passIndex);
    }

    /// <summary>Clears the data of the frame.</summary>
    internal void ResetFrame()
    {
        WritePasses.Clear();
        IsNeeded = WasAttached = CanBeMemoryLess = false;
        LastUse = LastRead = -1;
    }

    /// <summary>Allocates the actual texture or buffer, unless it is already allocated.</summary>
    internal abstract void Create();

    /// <summary>Returns the actual texture or buffer to the pool.</summary>
    internal abstract void Release();

    internal abstract void ReturnToPool();
}
