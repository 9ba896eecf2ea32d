namespace Engine.UI;

/// <summary>A component that restricts the area in which pointers hit the element on the same object.</summary>
public interface IRaycastFilter
{
    /// <param name="eventCamera">The camera that displays the canvas, or null for an overlay.</param>
    bool IsRaycastLocationValid(Vector2 screenPoint, Camera? eventCamera);
}
