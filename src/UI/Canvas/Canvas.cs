namespace Engine.UI;

/// <summary>Specifies where a canvas is displayed.</summary>
[ScriptApi]
public enum CanvasMode
{
    /// <summary>The canvas is displayed over everything else in the window, without a camera.</summary>
    Overlay = 0,

    /// <summary>
    /// The canvas fills the view of its camera at a distance, and is drawn together with the other objects that the camera
    /// displays. Without a camera, it is an overlay.
    /// </summary>
    Camera = 1,

    /// <summary>The canvas is an object in the world, with the size of its rectangle.</summary>
    World = 2,
}

/// <summary>
/// Displays the UI elements on its object and below it in the hierarchy. Elements that do not change cost almost no time. A
/// canvas below another canvas is part of that canvas, but can be sorted separately.
/// </summary>
[ScriptApi]
public sealed partial class Canvas : UIComponent
{
    [Stored("sortingLayer")]
    short storedSortingLayer;

    [Stored("sortingOrder")]
    short storedSortingOrder;

    public Canvas() => OwnContents = new(this);

    [Stored]
    public CanvasMode renderMode
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>
    /// Gets or sets whether a canvas below another one is sorted by its own <see cref="sortingLayer"/> and
    /// <see cref="sortingOrder"/>, instead of its position among the elements of the other canvas.
    /// </summary>
    [Stored]
    public bool overrideSorting
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>Gets or sets the sorting layer, which takes precedence over <see cref="sortingOrder"/>.</summary>
    public int sortingLayer
    {
        get => storedSortingLayer;
        set => Set(ref storedSortingLayer, checked((short)value));
    }

    /// <summary>Gets or sets the sorting order. Canvases with higher numbers cover those with lower numbers.</summary>
    public int sortingOrder
    {
        get => storedSortingOrder;
        set => Set(ref storedSortingOrder, checked((short)value));
    }

    /// <summary>Gets the topmost canvas above this one, or this canvas if there is none or if it is inactive itself.</summary>
    public Canvas rootCanvas => Contents?.Canvas ?? this;

    /// <summary>Gets whether there is no other canvas above this one.</summary>
    public bool isRootCanvas => rootCanvas == this;

    /// <summary>
    /// Gets whether the canvas is active and not part of another one. An inactive canvas also hides the canvases below it.
    /// </summary>
    bool IsDrawnSeparately =>
        isActiveAndEnabled && isRootCanvas && transform.parent?.sceneObject.GetComponentInParent<Canvas>() is null;

    /// <summary>Gets the drawn contents. They are used only while there is no other canvas above this one.</summary>
    internal CanvasContents OwnContents { get; }

    /// <summary>
    /// Gets or sets whether the canvas opens over everything else, like the list of a dropdown. Parent masks do not clip it, and
    /// arrow keys do not leave it.
    /// </summary>
    internal bool IsPopup { get; set; }

    public override void OnEnable()
    {
        rectTransform.OwnCanvas = this;
        base.OnEnable();
        NotifyElements();
    }

    public override void OnDisable()
    {
        rectTransform.OwnCanvas = null;
        base.OnDisable();
        NotifyElements();
    }

    public override void OnParentChanged()
    {
        base.OnParentChanged();
        // The canvas may have been below an inactive one before.
        UpdateRegistration();
    }

    public override void OnCanvasChanged()
    {
        base.OnCanvasChanged();
        UpdateRegistration();
    }

    /// <summary>
    /// Starts or stops updating the canvas, depending on whether it is drawn separately or as part of another canvas.
    /// </summary>
    void UpdateRegistration()
    {
        if (IsDrawnSeparately)
        {
            // Moves were not reported while the canvas was inactive.
            wasMovedExternally = true;
            Fit();
            CanvasUpdates.Add(this);
        }
        else
        {
            CanvasUpdates.Remove(this);
            OwnContents.Clear();
            ResetTransform();
        }
    }

    internal override void PrepareContext(ref ElementContext context)
    {
        if (sceneObject.layer > 0)
            context.Layer = sceneObject.layer;
        if (!overrideSorting && !isRootCanvas || context.Sorting == (storedSortingLayer, storedSortingOrder))
            return;
        context.Sorting = (storedSortingLayer, storedSortingOrder);
        // When this canvas is drawn, the stencil of parent masks is already cleared. Their rectangles still apply.
        context.Stencil = 0;
        if (IsPopup)
            context.Clip = ClipArea.Unlimited;
    }

    void Set<T>(ref T field, T value)
    {
        field = value;
        Contents?.MarkOrderChanged();
        CanvasUpdates.MarkOrderChanged();
        if (IsDrawnSeparately)
            Fit();
    }

    /// <summary>Makes all active components below this one search for their canvas again.</summary>
    void NotifyElements()
    {
        var elements = new List<UIComponent>();
        sceneObject.GetComponentsInChildren(elements);
        foreach (UIComponent element in elements)
            if (element != this && element.isActiveAndEnabled)
                element.FindCanvas();
    }
}
