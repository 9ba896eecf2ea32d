namespace Engine.UI;

/// <summary>
/// Base of the components that make up the UI. Their objects have a <see cref="RectTransform"/>. A subclass that overrides one of
/// the steps calls it on its base as well.
/// </summary>
[ScriptApi]
[NeedsTransform(typeof(RectTransform))]
public abstract class UIComponent : Component
{
    public RectTransform rectTransform => (RectTransform)transform;

    /// <summary>The nearest running canvas, on this object or above it; null for an element that nothing shows.</summary>
    public Canvas? canvas { get; private set; }

    /// <summary>What the topmost canvas above the component draws.</summary>
    internal CanvasPicture? Picture { get; private set; }

    /// <summary>The component exists, it is enabled and its object is active.</summary>
    public bool IsActive() => isActiveAndEnabled;

    public override void OnEnable()
    {
        rectTransform.Join(this);
        FindCanvas();
    }

    public override void OnDisable()
    {
        rectTransform.Leave(this);
        SetCanvas(null, null);
    }

    public override void OnParentChanged()
    {
        if (isActiveAndEnabled)
            FindCanvas();
    }

    protected override void OnLayerChanged() => NoteOrder();

    /// <summary>The rectangle has got another size or pivot, while the component runs.</summary>
    [NoVAzaviz]
    public virtual void OnSizeChanged() { }

    /// <summary>The component has come to another canvas, or to none.</summary>
    [NoVAzaviz]
    public virtual void OnCanvasChanged() { }

    /// <summary>The object, or one above it, has another place among its siblings.</summary>
    internal void NoteOrder() => Picture?.NoteOrder();

    /// <summary>The object stands elsewhere on the canvas, or is another size there, or the canvas as a whole has moved.</summary>
    internal virtual void OnMoved() { }

    internal void FindCanvas()
    {
        Canvas? nearest = null;
        Canvas? topmost = null;
        for (Transform? at = transform; at is not null; at = at.parent)
            if ((at as RectTransform)?.OwnCanvas is { } found)
                (nearest, topmost) = (nearest ?? found, found);
        SetCanvas(nearest, topmost?.Drawn);
    }

    void SetCanvas(Canvas? nearest, CanvasPicture? picture)
    {
        Picture?.NoteOrder();
        picture?.NoteOrder();
        if (canvas == nearest && Picture == picture)
            return;
        (canvas, Picture) = (nearest, picture);
        OnCanvasChanged();
    }

    // The steps of the walk through the elements, which the component takes part in while it runs.

    /// <summary>Says what holds for the object and all below it.</summary>
    internal virtual void Prepare(ref ElementContext context) { }

    /// <summary>Adds what the component draws.</summary>
    internal virtual void Show(CanvasPicture picture, in ElementContext context) { }

    /// <summary>Says what holds for all below the object, and not for itself.</summary>
    internal virtual void Confine(CanvasPicture picture, ref ElementContext below) { }

    /// <summary>Adds what is drawn after all below the object.</summary>
    internal virtual void Finish(CanvasPicture picture, in ElementContext context) { }
}
