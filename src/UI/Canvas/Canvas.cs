namespace Engine.UI;

/// <summary>Where a canvas is seen.</summary>
[ScriptApi]
public enum CanvasMode
{
    /// <summary>Over everything else in the window, without any camera.</summary>
    Overlay = 0,

    /// <summary>It fills the view of its camera, at a distance, and is drawn with the other things that the camera sees.</summary>
    Camera = 1,

    /// <summary>It stands in the world like any other object, with the size that its rectangle has.</summary>
    World = 2,
}

/// <summary>
/// Shows the elements on its object and below it. What does not change in a frame is drawn again as it is. A canvas below another one
/// is drawn in its place among the other's elements, and spares them from being put together anew when only its own change.
/// </summary>
[ScriptApi]
public sealed partial class Canvas : UIComponent
{
    [Stored("renderMode")]
    CanvasMode mode;

    [Stored("worldCamera")]
    Camera? eye;

    [Stored("pixelPerfect")]
    bool keepsToPixels;

    public CanvasMode renderMode
    {
        get => mode;
        set => mode = value;
    }

    /// <summary>The camera that shows the canvas, and from which pointers at it are reckoned; none for an overlay.</summary>
    public Camera? worldCamera
    {
        get => eye;
        set => eye = value;
    }

    /// <summary>Edges of elements lie between pixels, so that thin lines are equally thick everywhere.</summary>
    public bool pixelPerfect
    {
        get => keepsToPixels;
        set => keepsToPixels = value;
    }

    /// <summary>How many pixels of the screen are as long as one unit of the canvas: texts are made for this size.</summary>
    public float pixelsPerUnit { get; private set; } = 1f;

    internal void NoteOrder() { }

    internal void NoteVertices(Graphic element) { }

    internal void NoteMaterial(Graphic element) { }

    internal void Add(Graphic element) { }

    internal void Remove(Graphic element) { }

    internal Rect AdjustToPixels(RectTransform element) => element.rect;

    internal Vector2 AdjustToPixels(RectTransform element, Vector2 point) => point;
}
