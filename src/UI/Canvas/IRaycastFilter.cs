namespace Engine.UI;

/// <summary>A component that lets pointers through in a part of the rectangle of the element on its object.</summary>
public interface IRaycastFilter
{
    /// <param name="eventCamera">The camera that shows the canvas; none for an overlay.</param>
    bool IsRaycastLocationValid(Vector2 screenPoint, Camera? eventCamera);
}
