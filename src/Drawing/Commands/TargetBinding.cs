namespace Engine.Rendering;

/// <summary>
/// A set of render targets: up to eight color attachments and a depth attachment, each with its load and store actions.
/// </summary>
public struct TargetBinding(
    RenderTargetId[] colors,
    LoadAction[] colorLoads,
    StoreAction[] colorStores,
    RenderTargetId depth,
    LoadAction depthLoad,
    StoreAction depthStore
)
{
    public const int MaxColors = 8;

    public RenderTargetId[] Colors = colors;
    public LoadAction[] ColorLoads = colorLoads;
    public StoreAction[] ColorStores = colorStores;
    public RenderTargetId Depth = depth;
    public LoadAction DepthLoad = depthLoad;
    public StoreAction DepthStore = depthStore;
}
