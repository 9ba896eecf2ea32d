namespace NimbraRenderer;

/// <summary>
/// A resource handle with its description. While the resource is in use, it has a texture or buffer from the camera's pool.
/// </summary>
/// <typeparam name="TDesc">
/// The description with all properties that determine whether a pooled resource can be reused.
/// </typeparam>
abstract class RenderGraphResource<TDesc, TGraphic> : ResourceProxy, ObjectAlloc
    where TDesc : struct, IEquatable<TDesc>
    where TGraphic : Engine.Object
{
    TDesc description;

    protected RenderGraphResource() => ResetFrame();

    /// <summary>Gets or sets the pool of the camera to which the handle belongs.</summary>
    public ResoucePool<TDesc, TGraphic> Pool { get; set; } = null!;

    public TGraphic? GraphicResource { get; private set; }

    public virtual void Reset()
    {
        ResetFrame();
        IsPersistent = IsInternal = IsOverwrite = false;
        Pool = null!;
    }

    internal override void Create()
    {
        GraphicResource ??= Pool.Borrow(description);
        GraphicResource.name = Name;
    }

    internal override void Release()
    {
        if (GraphicResource is not null)
            Pool.Return(description, GraphicResource);
        GraphicResource = null;
    }

    /// <summary>Sets the description. If it has changed, a persistent resource loses its content.</summary>
    protected void SetDescription(in TDesc newDescription)
    {
        if (!newDescription.Equals(description))
            Release();
        description = newDescription;
    }
}
