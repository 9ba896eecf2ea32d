namespace Engine.Rendering;

/// <summary>What is drawn to at once: up to eight colour attachments and a depth attachment, each with its actions.</summary>
public struct TargetBinding
{
    public const int MaxColors = 8;

    public RenderTargetId[] Colors;
    public LoadAction[] ColorLoads;
    public StoreAction[] ColorStores;
    public RenderTargetId Depth;
    public LoadAction DepthLoad;
    public StoreAction DepthStore;

    public TargetBinding(
        RenderTargetId[] colors,
        LoadAction[] colorLoads,
        StoreAction[] colorStores,
        RenderTargetId depth,
        LoadAction depthLoad,
        StoreAction depthStore
    )
    {
        Colors = colors;
        ColorLoads = colorLoads;
        ColorStores = colorStores;
        Depth = depth;
        DepthLoad = depthLoad;
        DepthStore = depthStore;
    }
}
