using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// What an attachment holds when its pass begins and what becomes of it. The two automatic ones leave it to the graph: it
/// clears a texture at its first use in the frame, loads it after that, and stores it when somebody still needs it.
/// </summary>
public enum LoadStoreActionType
{
    LoadAuto = 0,
    LoadDontCare = 1,
    LoadClear = 2,
    LoadLoad = 3,
    StoreAuto = 4,
    StoreDontCare = 5,
    StoreStore = 6,
}

/// <summary>How a pass uses a texture that it writes.</summary>
public enum NBRPTextureUsage
{
    ColorBuffer = 0,
    DepthBuffer = 1,

    /// <summary>Written without being bound by the graph: by compute work, or by a binding of the pass's own.</summary>
    Uniform = 2,
}

/// <summary>A texture that the graph binds for a pass to draw to.</summary>
public sealed class ResourceAttachment : ObjectAlloc
{
    public static readonly Color DefaultClearColor = new(0f, 0f, 0f, 1f);
    public const float DefaultClearDepth = 1f;
    public const uint DefaultClearStencil = 0;

    public ResourceProxy? handle;
    public LoadStoreActionType loadAction;
    public LoadStoreActionType storeAction;
    public ClearFlags clearFlag;
    public Color clearColor;
    public float clearDepth;
    public uint clearStencil;

    /// <summary>Clear the texture when this is its first use in the frame.</summary>
    public bool firstAutoClear;

    internal AttachmentActions Actions { get; set; }

    public ResourceAttachment() => Reset();

    public void Reset()
    {
        handle = null;
        (loadAction, storeAction) = (LoadStoreActionType.LoadAuto, LoadStoreActionType.StoreAuto);
        (clearFlag, clearColor) = (ClearFlags.None, DefaultClearColor);
        (clearDepth, clearStencil) = (DefaultClearDepth, DefaultClearStencil);
        firstAutoClear = true;
    }
}
