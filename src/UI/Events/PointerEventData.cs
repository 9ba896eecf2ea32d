using Engine.UI;

namespace Engine.Events;

/// <summary>
/// A finger or a mouse button, and its current action. The same object is used from the press to the release. Handlers may change
/// it, which affects later events. Positions are in screen pixels from the lower left corner.
/// </summary>
[ScriptApi]
public sealed class PointerEventData : EventData
{
    /// <summary>The ID of the finger, or -1, -2 and -3 for the left, right and middle mouse button.</summary>
    public int pointerId;

    /// <summary>The button: 0 for left, 1 for right, 2 for middle. A finger counts as the left button.</summary>
    public int button;
    public Vector2 position;

    /// <summary>
    /// The time at which the pointer was at the position, in the same units as <see cref="Time.unscaledTime"/>. A click can be
    /// earlier than the frame that handles it.
    /// </summary>
    public double time = Time.unscaledTime;

    /// <summary>The movement of the pointer since its previous event.</summary>
    public Vector2 delta;
    public Vector2 pressPosition;

    /// <summary>The movement of the mouse wheel in steps.</summary>
    public Vector2 scrollDelta;

    /// <summary>The element under the pointer.</summary>
    public RaycastResult hit;

    /// <summary>The element that was under the pointer when it was pressed.</summary>
    public RaycastResult pressHit;

    /// <summary>Whether releasing the pointer over the same object counts as a click.</summary>
    public bool eligibleForClick;

    /// <summary>The number of consecutive clicks: 1 for a single click, 2 for a double click.</summary>
    public int clickCount;

    /// <summary>The object under the pointer.</summary>
    public SceneObject? entered;

    /// <summary>The object that handled the press.</summary>
    public SceneObject? pressed;

    /// <summary>The object that will receive a click.</summary>
    public SceneObject? clicked;

    /// <summary>The object that is dragged, or that would be dragged if the pointer moved.</summary>
    public SceneObject? dragged;

    /// <summary>Whether the pointer has moved far enough to start a drag.</summary>
    public bool dragging;

    /// <summary>
    /// Whether a drag starts only after a minimum distance. Set it to false for objects that must follow the pointer immediately,
    /// such as the handle of a slider.
    /// </summary>
    public bool useDragThreshold = true;

    /// <summary>Gets the camera that displays the pressed element, or null for an overlay.</summary>
    public Camera? pressCamera => pressHit.camera;

    /// <summary>Gets the camera that displays the element under the pointer, or null for an overlay.</summary>
    public Camera? enterCamera => hit.camera;

    /// <summary>
    /// Gets the objects that were notified that the pointer is over them, from the element up to its topmost parent.
    /// </summary>
    internal List<SceneObject> HoveredObjects { get; private set; } = [];
    internal List<SceneObject> PreviouslyHoveredObjects { get; private set; } = [];
    internal SceneObject? LastClicked { get; set; }
    internal double LastClickTime { get; set; }

    internal void SwapHoveredObjects() => (HoveredObjects, PreviouslyHoveredObjects) = (PreviouslyHoveredObjects, HoveredObjects);
}

/// <summary>An element at a position on the screen.</summary>
[ScriptApi]
public readonly record struct RaycastResult(Graphic? element, Vector2 screenPosition)
{
    public SceneObject? sceneObject => element.Exists() ? element.sceneObject : null;

    public Canvas? canvas => element.Exists() ? element.canvas : null;

    /// <summary>Gets the camera that displays the element, or null for an overlay.</summary>
    public Camera? camera => canvas?.worldCamera;
}
