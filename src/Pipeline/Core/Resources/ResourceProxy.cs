using Engine;

namespace NimbraRenderer;

/// <summary>
/// Stands for a texture or compute buffer of the render graph. The real one exists from the first pass that writes it to
/// the last that uses it; a persistent one stays until the camera goes. Handles are good for the frame, persistent ones as
/// long as the graph.
/// </summary>
[ScriptApi(WithoutMembers = true)]
public abstract class ResourceProxy
{
    /// <summary>Stands for what the previous pass drew, under the name "PrePassOut", until the graph knows what that is.</summary>
    public static ResourceProxy PrePassOutProxy { get; } = new TextureResource { Name = RTNameConst.PrePassOut };

    public abstract ResourceType Type { get; }
    public string Name { get; internal set; } = "";

    /// <summary>Keeps its content from frame to frame.</summary>
    public bool IsPersistent { get; internal set; }

    /// <summary>Belongs to one pass alone.</summary>
    public bool IsInternal { get; internal set; }

    /// <summary>For passes to note that they write all of the content anew. The graph decides without it.</summary>
    public bool IsOverwrite { get; set; }

    /// <summary>The passes of this frame that write it, in their order.</summary>
    internal List<NBRPRenderPass> WritePasses { get; } = [];

    /// <summary>Somebody needs it, so its writers run.</summary>
    internal bool IsNeeded { get; set; }

    /// <summary>Where the pass stands that is the last to use it, of those that run; -1 for none.</summary>
    internal int LastUse { get; private set; }

    /// <summary>The last pass that needs what earlier ones have written.</summary>
    internal int LastRead { get; private set; }

    /// <summary>Some pass of this frame has drawn to it already.</summary>
    internal bool IsBegun { get; set; }

    /// <summary>Passes only draw to it, and no content outlives any of them.</summary>
    internal bool CanBeMemoryLess { get; set; }

    internal void NoteUse(int pass) => LastUse = Math.Max(LastUse, pass);

    internal void NoteRead(int pass)
    {
        NoteUse(pass);
        LastRead = Math.Max(LastRead, pass);
    }

    /// <summary>Forgets the frame.</summary>
    internal void ResetFrame()
    {
        WritePasses.Clear();
        IsNeeded = IsBegun = CanBeMemoryLess = false;
        LastUse = LastRead = -1;
    }

    /// <summary>Takes a real texture or buffer, unless there is one.</summary>
    internal abstract void Create();

    /// <summary>Lets the next one have it.</summary>
    internal abstract void Release();

    internal abstract void ReturnToPool();
}
