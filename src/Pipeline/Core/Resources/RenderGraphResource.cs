namespace NimbraRenderer;

/// <summary>A handle with its description and, while it is needed, the real texture or buffer from the camera's pool.</summary>
/// <typeparam name="TDesc">Everything that decides how the real one is made.</typeparam>
abstract class RenderGraphResource<TDesc, TGraphic> : ResourceProxy, ObjectAlloc
    where TDesc : struct, IEquatable<TDesc>
    where TGraphic : Engine.Object
{
    TDesc description;

    protected RenderGraphResource() => ResetFrame();

    /// <summary>The pool of the camera that the handle belongs to.</summary>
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
            Pool.GiveBack(description, GraphicResource);
        GraphicResource = null;
    }

    /// <summary>A persistent resource that is described differently gives up its content.</summary>
    protected void Describe(in TDesc wanted)
    {
        if (!wanted.Equals(description))
            Release();
        description = wanted;
    }
}
