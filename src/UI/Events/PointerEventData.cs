using Engine.UI;

namespace Engine.Events;

/// <summary>
/// A finger, or a button of the mouse, and what it is doing. There is one for each, which lasts from the press to the release; handlers
/// may change it, and what comes later goes by that. Positions are in screen pixels from the bottom left.
/// </summary>
[ScriptApi]
public sealed class PointerEventData : EventData
{
    /// <summary>The finger's number; -1, -2 and -3 are the left, right and middle button of the mouse.</summary>
    public int pointerId;

    /// <summary>Button 0 is the left one, 1 the right one, 2 the wheel. A finger counts as the left one.</summary>
    public int button;
    public Vector2 position;

    /// <summary>When the pointer was there, by <see cref="Time.unscaledTime"/>. A click can be older than its frame.</summary>
    public double time = Time.unscaledTime;

    /// <summary>How far the pointer has moved since it was last heard of.</summary>
    public Vector2 delta;
    public Vector2 pressPosition;

    /// <summary>Notches of the wheel.</summary>
    public Vector2 scrollDelta;

    /// <summary>What the pointer is over.</summary>
    public RaycastResult hit;

    /// <summary>What it was over when it was pressed.</summary>
    public RaycastResult pressHit;

    /// <summary>Letting go will be a click, if it happens over the same object.</summary>
    public bool eligibleForClick;

    /// <summary>1 for a click, 2 for a double click and so on.</summary>
    public int clickCount;

    /// <summary>The element that the pointer is over.</summary>
    public SceneObject? entered;

    /// <summary>The object that took the press.</summary>
    public SceneObject? pressed;

    /// <summary>The object that a click would go to.</summary>
    public SceneObject? clicked;

    /// <summary>The object that is dragged, or would be if the pointer moved.</summary>
    public SceneObject? dragged;

    /// <summary>The pointer has moved far enough to be a drag.</summary>
    public bool dragging;

    /// <summary>Off for what is to follow the pointer from its first movement on, as the handle of a slider.</summary>
    public bool useDragThreshold = true;

    /// <summary>The camera that shows what was pressed; none for an overlay.</summary>
    public Camera? pressCamera => pressHit.camera;

    /// <summary>The camera that shows what the pointer is over; none for an overlay.</summary>
    public Camera? enterCamera => hit.camera;

    /// <summary>The objects that know the pointer to be over them, from the element upwards.</summary>
    internal List<SceneObject> Over { get; private set; } = [];
    internal List<SceneObject> FormerlyOver { get; private set; } = [];
    internal SceneObject? LastClicked { get; set; }
    internal double LastClickTime { get; set; }

    internal void SwapOver() => (Over, FormerlyOver) = (FormerlyOver, Over);
}

/// <summary>An element that a point of the screen hits.</summary>
[ScriptApi]
public readonly record struct RaycastResult(Graphic? element, Vector2 screenPosition)
{
    public SceneObject? sceneObject => element.Exists() ? element.sceneObject : null;

    public Canvas? canvas => element.Exists() ? element.canvas : null;

    /// <summary>The camera that shows the element; none for an overlay.</summary>
    public Camera? camera => canvas?.worldCamera;
}
