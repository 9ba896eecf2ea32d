using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Specifies the load or store action of an attachment. With LoadAuto, the graph clears a texture when it is first attached in
/// the frame and loads it afterwards. With StoreAuto, the graph stores the content if the texture is persistent or a later pass
/// needs it.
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

/// <summary>Specifies how a pass writes to a texture.</summary>
public enum NBRPTextureUsage
{
    ColorBuffer = 0,
    DepthBuffer = 1,

    /// <summary>
    /// The graph does not bind the texture. The pass writes to it in a compute shader or binds it as a render target itself.
    /// </summary>
    Uniform = 2,
}

/// <summary>A texture that the graph binds as a render target of a pass.</summary>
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

    /// <summary>
    /// Whether <see cref="LoadStoreActionType.LoadAuto"/> clears the texture if no earlier pass of the frame has attached it.
    /// </summary>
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
