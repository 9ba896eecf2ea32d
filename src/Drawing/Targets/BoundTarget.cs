namespace Engine.Rendering;

/// <summary>A texture to draw to, with what happens to its content before and after.</summary>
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
