namespace Engine.Rendering;

// What is drawn to. Binding sets the viewport to the whole target and switches the scissor off.
public sealed partial class CommandBuffer
{
    /// <summary>Binds a texture's colour and its own depth part.</summary>
    public void SetRenderTarget(
        RenderTargetId target,
        LoadAction load = LoadAction.Load,
        StoreAction store = StoreAction.Store
    ) => SetRenderTarget(target, load, store, load, store);

    /// <summary>The same, with actions of its own for the depth part.</summary>
    public void SetRenderTarget(
        RenderTargetId target,
        LoadAction colorLoad,
        StoreAction colorStore,
        LoadAction depthLoad,
        StoreAction depthStore
    ) => throw new NotImplementedException();

    public void SetRenderTarget(
        RenderTargetId color,
        LoadAction colorLoad,
        StoreAction colorStore,
        RenderTargetId depth,
        LoadAction depthLoad,
        StoreAction depthStore
    ) => throw new NotImplementedException();

    public void SetRenderTarget(RenderTargetId color, RenderTargetId depth) =>
        SetRenderTarget(color, LoadAction.Load, StoreAction.Store, depth, LoadAction.Load, StoreAction.Store);

    public void SetRenderTarget(in TargetBinding binding) => throw new NotImplementedException();

    /// <summary>Clears every bound colour attachment and the depth (with the stencil, to 0).</summary>
    public void ClearTargets(bool depth, bool color, Color value, float depthValue = 1f) =>
        ClearTargets((color ? ClearFlags.Color : 0) | (depth ? ClearFlags.Depth | ClearFlags.Stencil : 0), value, depthValue, 0);

    public void ClearTargets(ClearFlags what, Color color, float depth, uint stencil) => throw new NotImplementedException();

    /// <summary>Clears one bound colour attachment.</summary>
    public void ClearColor(int attachment, Color color) => throw new NotImplementedException();

    public void SetViewport(Rect rect) => throw new NotImplementedException();

    public void EnableScissorRect(Rect rect) => throw new NotImplementedException();

    public void DisableScissorRect() => throw new NotImplementedException();

    public void SetViewProjection(in Matrix4x4 view, in Matrix4x4 projection) => throw new NotImplementedException();

    /// <summary>Moves everything drawn from now on away from the viewer: for shadow maps. (0, 0) ends it.</summary>
    public void SetGlobalDepthBias(float constant, float slope) => throw new NotImplementedException();
}
