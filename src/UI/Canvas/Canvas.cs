namespace Engine.UI;

/// <summary>Where a canvas is seen.</summary>
[ScriptApi]
public enum CanvasMode
{
    /// <summary>Over everything else in the window, without any camera.</summary>
    Overlay = 0,

    /// <summary>
    /// It fills the view of its camera, at a distance, and is drawn with the other things that the camera sees. Without a camera it is
    /// an overlay.
    /// </summary>
    Camera = 1,

    /// <summary>It stands in the world like any other object, with the size that its rectangle has.</summary>
    World = 2,
}

/// <summary>
/// Shows the elements on its object and below it. What does not change from frame to frame is drawn again as it is, and costs next to
/// nothing. A canvas below another one is a part of it, which can be sorted apart.
/// </summary>
[ScriptApi]
public sealed partial class Canvas : UIComponent
{
    [Stored("sortingLayer")]
    short layerOfSorting;

    [Stored("sortingOrder")]
    short orderInLayer;

    public Canvas() => Drawn = new(this);

    [Stored]
    public CanvasMode renderMode
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>Takes a canvas below another one out of the order of the other's elements, and sorts it by its own numbers.</summary>
    [Stored]
    public bool overrideSorting
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>Counts before <see cref="sortingOrder"/>.</summary>
    public int sortingLayer
    {
        get => layerOfSorting;
        set => Set(ref layerOfSorting, checked((short)value));
    }

    /// <summary>Canvases with higher numbers cover those with lower ones.</summary>
    public int sortingOrder
    {
        get => orderInLayer;
        set => Set(ref orderInLayer, checked((short)value));
    }

    /// <summary>The topmost canvas above this one, or itself.</summary>
    public Canvas rootCanvas => Picture?.Canvas ?? this;

    /// <summary>No other canvas stands above it.</summary>
    public bool isRootCanvas => rootCanvas == this;

    /// <summary>It runs and is no part of another canvas. One that is off hides its parts as well.</summary>
    bool StandsAlone =>
        isActiveAndEnabled && isRootCanvas && transform.parent?.sceneObject.GetComponentInParent<Canvas>() is null;

    /// <summary>What is drawn, while no other canvas stands above it.</summary>
    internal CanvasPicture Drawn { get; }

    /// <summary>It opens over everything else: masks around the place that it belongs to do not cut it, and keys do not lead out of it.</summary>
    internal bool IsPopup { get; set; }

    public override void OnEnable()
    {
        rectTransform.OwnCanvas = this;
        base.OnEnable();
        TellElements();
    }

    public override void OnDisable()
    {
        rectTransform.OwnCanvas = null;
        base.OnDisable();
        TellElements();
    }

    public override void OnParentChanged()
    {
        base.OnParentChanged();
        // It may have left one that is off.
        Begin();
    }

    public override void OnCanvasChanged()
    {
        base.OnCanvasChanged();
        Begin();
    }

    /// <summary>Shows what stands below, or leaves that to the canvas above.</summary>
    void Begin()
    {
        if (StandsAlone)
        {
            // Nobody has told of it meanwhile.
            isMoved = true;
            Fit();
            CanvasUpdates.Add(this);
        }
        else
        {
            CanvasUpdates.Remove(this);
            Drawn.Clear();
            GiveUpPlace();
        }
    }

    internal override void Prepare(ref ElementContext context)
    {
        if (sceneObject.layer > 0)
            context.Layer = sceneObject.layer;
        if (!overrideSorting && !isRootCanvas || context.Sorting == (layerOfSorting, orderInLayer))
            return;
        context.Sorting = (layerOfSorting, orderInLayer);
        // When its turn comes, the shapes of the masks above it are gone. Their rectangles still hold.
        context.Stencil = 0;
        if (IsPopup)
            context.Clip = Clip.None;
    }

    void Set<T>(ref T field, T value)
    {
        field = value;
        Picture?.NoteOrder();
        CanvasUpdates.NoteOrder();
        if (StandsAlone)
            Fit();
    }

    /// <summary>Elements that run below look for their canvas anew.</summary>
    void TellElements()
    {
        var below = new List<UIComponent>();
        sceneObject.GetComponentsInChildren(below);
        foreach (UIComponent element in below)
            if (element != this && element.isActiveAndEnabled)
                element.FindCanvas();
    }
}
