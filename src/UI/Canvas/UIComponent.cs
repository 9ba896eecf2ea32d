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

    /// <summary>The component exists, it is enabled and its object is active.</summary>
    public bool IsActive() => isActiveAndEnabled;

    [NoVAzaviz]
    public override void OnEnable()
    {
        rectTransform.Join(this);
        FindCanvas();
    }

    [NoVAzaviz]
    public override void OnDisable()
    {
        rectTransform.Leave(this);
        ChangeCanvas(null);
    }

    [NoVAzaviz]
    public override void OnParentChanged()
    {
        if (isActiveAndEnabled)
            FindCanvas();
    }

    /// <summary>The rectangle has got another size or pivot, while the component runs.</summary>
    [NoVAzaviz]
    public virtual void OnSizeChanged() { }

    /// <summary>The component has come to another canvas, or to none, which <see cref="canvas"/> tells already.</summary>
    [NoVAzaviz]
    public virtual void OnCanvasChanged(Canvas? former) { }

    /// <summary>The object, or one above it, has another place among its siblings.</summary>
    internal virtual void OnReordered() => canvas?.NoteOrder();

    internal void FindCanvas()
    {
        Canvas? found = null;
        for (Transform? at = transform; at is not null && found is null; at = at.parent)
            found = (at as RectTransform)?.OwnCanvas;
        if (found == canvas)
            canvas?.NoteOrder();
        else
            ChangeCanvas(found);
    }

    void ChangeCanvas(Canvas? found)
    {
        if (found == canvas)
            return;
        Canvas? former = canvas;
        canvas = found;
        OnCanvasChanged(former);
    }
}
