namespace Engine.Rendering;

/// <summary>A texture that is bound as a render target, with its load and store actions.</summary>
record struct BoundTarget(Texture? Texture, int Mip, int Slice, LoadAction Load, StoreAction Store)
{
    public BoundTarget(RenderTargetId id, LoadAction load, StoreAction store)
        : this(RenderTargets.Resolve(id), id.Mip, id.Slice, load, store) { }
}

[System.Runtime.CompilerServices.InlineArray(Attachments.Count)]
struct BoundTargets
{
    BoundTarget first;
}
