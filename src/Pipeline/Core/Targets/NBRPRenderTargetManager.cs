using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>What happens to the content of a target that a pass binds by hand.</summary>
public struct LoadStoreParam
{
    public LoadAction colorLoad;
    public StoreAction colorStore;
    public LoadAction depthLoad;
    public StoreAction depthStore;
}

/// <summary>Decides for every attachment whether it is cleared, loaded and stored, and binds them for their passes.</summary>
public sealed class NBRPRenderTargetManager(NBRPRenderGraph graph)
{
    /// <summary>Binds one texture for a pass that draws to several in turn.</summary>
    public void TrySetRenderTargetManual(PassRenderContext ctx, ResourceProxy output, in LoadStoreParam actions) =>
        throw new NotImplementedException($"{graph}");
}
