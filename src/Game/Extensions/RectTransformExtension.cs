using Engine;
using Engine.UI;
using VoskEngine;

namespace VoskPallad;

/// <summary>Additional methods of UI elements for scripts, for their positions, sizes and layouts.</summary>
public static class RectTransformExtension
{
    /// <summary>Returns the rectangle of an element in world space. The element must not be rotated.</summary>
    public static Rect WorldRect(this RectTransform transform)
    {
        var size = Vector2.Scale(transform.rect.size, transform.lossyScale);
        Vector3 position = transform.position;
        Vector2 start = new Vector2(position.x, position.y) - Vector2.Scale(size, transform.pivot);
        // An element with a negative scale extends in the opposite direction.
        Vector2 min = Vector2.Min(start, start + size),
            max = Vector2.Max(start, start + size);
        return Rect.MinMaxRect(min.x, min.y, max.x, max.y);
    }

    /// <summary>Marks the layout for an update in this frame.</summary>
    public static void Rebuild(this RectTransform transform) => LayoutPass.Mark(transform);

    /// <summary>Updates the layouts of the element and its descendants immediately.</summary>
    public static void RebuildAll(this RectTransform transform)
    {
        foreach (RectTransform element in transform.sceneObject.GetComponentsInChildren<RectTransform>())
            LayoutPass.Rebuild(element);
        LayoutPass.Rebuild(transform);
    }

    /// <summary>Copies the position and size of another element.</summary>
    public static void CopyRectTransform(this RectTransform transform, RectTransform other)
    {
        transform.anchorMin = other.anchorMin;
        transform.anchorMax = other.anchorMax;
        transform.anchoredPosition = other.anchoredPosition;
        transform.sizeDelta = other.sizeDelta;
        transform.position = other.position;
    }

    /// <summary>Returns whether a screen position is inside the element. Other elements in front of it are ignored.</summary>
    public static bool Contains(this RectTransform transform, float x, float y) =>
        transform.ContainsScreenPoint(new(x, y), GetCamera(transform));

    public static void SetUIWidth(this RectTransform transform, float width) =>
        transform.SetSizeWithCurrentAnchors(Axis.Horizontal, width);

    public static void SetUIHeight(this RectTransform transform, float height) =>
        transform.SetSizeWithCurrentAnchors(Axis.Vertical, height);

    /// <summary>
    /// Converts a screen position to a world position on the element's plane. Returns (0, 0, 0) if this is not possible.
    /// </summary>
    public static Vector3 ScreenPointToWorldPointInRectangle(this RectTransform transform, Vector3 pos) =>
        transform.ScreenPointToWorldPoint(new(pos.x, pos.y), GetCamera(transform), out Vector3 point) ? point : default;

    /// <summary>Converts a screen position to the element's local space. Returns (0, 0, 0) if this is not possible.</summary>
    public static Vector3 ScreenPointToLocalPointInRectangle(this RectTransform transform, Vector3 pos) =>
        transform.ScreenPointToLocalPoint(new(pos.x, pos.y), GetCamera(transform), out Vector2 point)
            ? new(point.x, point.y, 0f)
            : default;

    /// <summary>Returns the camera that renders the element, or null if its canvas is drawn directly to the screen.</summary>
    static Camera? GetCamera(RectTransform element) =>
        PlateUtility.GetCanvasCamera(element.sceneObject.GetComponentInParent<Canvas>(), CameraUtils.GetCameraByTag("UICamera"));
}
