using Engine;
using Engine.UI;
using VoskEngine;

namespace VoskPallad;

/// <summary>What scripts ask elements of the UI about their places, and how they change them.</summary>
public static class RectTransformExtension
{
    /// <summary>The rectangle that an upright element takes up in the world.</summary>
    public static Rect WorldRect(this RectTransform transform)
    {
        var size = Vector2.Scale(transform.rect.size, transform.lossyScale);
        Vector3 place = transform.position;
        Vector2 start = new Vector2(place.x, place.y) - Vector2.Scale(size, transform.pivot);
        // A mirrored one goes to the left of its first corner.
        Vector2 least = Vector2.Min(start, start + size),
            most = Vector2.Max(start, start + size);
        return Rect.MinMaxRect(least.x, least.y, most.x, most.y);
    }

    /// <summary>Has the layouts done anew in this frame.</summary>
    public static void Rebuild(this RectTransform transform) => LayoutPass.Mark(transform);

    /// <summary>Does all layouts on the element and below it now.</summary>
    public static void RebuildAll(this RectTransform transform)
    {
        foreach (RectTransform element in transform.sceneObject.GetComponentsInChildren<RectTransform>())
            LayoutPass.Rebuild(element);
        LayoutPass.Rebuild(transform);
    }

    /// <summary>Takes over the place and the size of another element.</summary>
    public static void CopyRectTransform(this RectTransform transform, RectTransform other)
    {
        transform.anchorMin = other.anchorMin;
        transform.anchorMax = other.anchorMax;
        transform.anchoredPosition = other.anchoredPosition;
        transform.sizeDelta = other.sizeDelta;
        transform.position = other.position;
    }

    /// <summary>The element is seen at a point of the screen, if nothing lies over it.</summary>
    public static bool Contains(this RectTransform transform, float x, float y) =>
        transform.ContainsScreenPoint(new(x, y), EyeOf(transform));

    public static void SetUIWidth(this RectTransform transform, float width) =>
        transform.SetSizeWithCurrentAnchors(Axis.Horizontal, width);

    public static void SetUIHeight(this RectTransform transform, float height) =>
        transform.SetSizeWithCurrentAnchors(Axis.Vertical, height);

    /// <summary>The point of the element's plane that is seen at a point of the screen; (0, 0, 0) when it is not seen there.</summary>
    public static Vector3 ScreenPointToWorldPointInRectangle(this RectTransform transform, Vector3 pos) =>
        transform.ScreenPointToWorldPoint(new(pos.x, pos.y), EyeOf(transform), out Vector3 point) ? point : default;

    /// <summary>The same in the element's own space.</summary>
    public static Vector3 ScreenPointToLocalPointInRectangle(this RectTransform transform, Vector3 pos) =>
        transform.ScreenPointToLocalPoint(new(pos.x, pos.y), EyeOf(transform), out Vector2 point)
            ? new(point.x, point.y, 0f)
            : default;

    /// <summary>The camera that shows the element; none when it lies over the window without any.</summary>
    static Camera? EyeOf(RectTransform element) =>
        Plates.CameraOf(element.sceneObject.GetComponentInParent<Canvas>(), CameraUtils.GetCameraByTag("UICamera"));
}
