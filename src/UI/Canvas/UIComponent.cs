namespace Engine.UI;

/// <summary>
/// The base class for the components of the UI. Their objects have a <see cref="RectTransform"/>. A subclass that overrides a
/// method such as <see cref="OnEnable"/> must also call the method of the base class.
/// </summary>
[ScriptApi]
[NeedsTransform(typeof(RectTransform))]
public abstract class UIComponent : Component
{
    public RectTransform rectTransform => (RectTransform)transform;

    /// <summary>Gets the nearest active canvas on this object or above it, or null if the component is not displayed.</summary>
    public Canvas? canvas { get; private set; }

    /// <summary>Gets the drawn contents of the topmost canvas above the component, or null.</summary>
    internal CanvasContents? Contents { get; private set; }

    public bool IsActive() => isActiveAndEnabled;

    public override void OnEnable()
    {
        rectTransform.AddComponent(this);
        FindCanvas();
    }

    public override void OnDisable()
    {
        rectTransform.RemoveComponent(this);
        SetCanvas(null, null);
    }

    public override void OnParentChanged()
    {
        if (isActiveAndEnabled)
            FindCanvas();
    }

    protected override void OnLayerChanged() => MarkOrderChanged();

    /// <summary>Called when the size or pivot of the rectangle has changed while the component is active.</summary>
    [NoVAzaviz]
    public virtual void OnSizeChanged() { }

    /// <summary>Called when the component belongs to another canvas, or to none any more.</summary>
    [NoVAzaviz]
    public virtual void OnCanvasChanged() { }

    /// <summary>
    /// Marks the order of the elements as changed, for example because the object has another position among its siblings.
    /// </summary>
    internal void MarkOrderChanged() => Contents?.MarkOrderChanged();

    /// <summary>
    /// Called when the position or size of the object on the canvas has changed, or when the entire canvas has moved.
    /// </summary>
    internal virtual void OnMoved() { }

    internal void FindCanvas()
    {
        Canvas? nearest = null;
        Canvas? topmost = null;
        for (Transform? current = transform; current is not null; current = current.parent)
            if ((current as RectTransform)?.OwnCanvas is { } ownCanvas)
                (nearest, topmost) = (nearest ?? ownCanvas, ownCanvas);
        SetCanvas(nearest, topmost?.OwnContents);
    }

    void SetCanvas(Canvas? nearest, CanvasContents? contents)
    {
        Contents?.MarkOrderChanged();
        contents?.MarkOrderChanged();
        if (canvas == nearest && Contents == contents)
            return;
        (canvas, Contents) = (nearest, contents);
        OnCanvasChanged();
    }

    // The canvas calls the following methods of all active components when it visits its elements.

    /// <summary>Sets the state that applies to the object and everything below it.</summary>
    internal virtual void PrepareContext(ref ElementContext context) { }

    internal virtual void AddParts(CanvasContents contents, in ElementContext context) { }

    /// <summary>Sets the state that applies to everything below the object, but not to the object itself.</summary>
    internal virtual void LimitChildren(CanvasContents contents, ref ElementContext childContext) { }

    /// <summary>Adds the parts that are drawn after everything below the object.</summary>
    internal virtual void AddClosingParts(CanvasContents contents, in ElementContext context) { }
}
