namespace Engine.UI;

// Calculates the edges of the content in the local space of the viewport.
public sealed partial class ScrollView
{
    /// <summary>
    /// Gets or sets the scroll position, from (0, 0) at the lower left corner of the content to (1, 1) at its upper right corner.
    /// In a direction in which the content fits into the view, the position is always 0 (horizontal) or 1 (vertical).
    /// </summary>
    public Vector2 normalizedPosition
    {
        get => new(horizontalNormalizedPosition, verticalNormalizedPosition);
        set
        {
            horizontalNormalizedPosition = value.x;
            verticalNormalizedPosition = value.y;
        }
    }

    public float horizontalNormalizedPosition
    {
        get => GetNormalizedPosition(view.rect.width, GetContentRect().x, GetContentRect().width, view.rect.xMin, 0f);
        set => SetNormalizedPosition(new(value, float.NaN));
    }

    public float verticalNormalizedPosition
    {
        get => GetNormalizedPosition(view.rect.height, GetContentRect().y, GetContentRect().height, view.rect.yMin, 1f);
        set => SetNormalizedPosition(new(float.NaN, value));
    }

    static float GetNormalizedPosition(float viewLength, float start, float length, float viewStart, float defaultValue) =>
        length <= viewLength ? defaultValue : (viewStart - start) / (length - viewLength);

    void SetNormalizedPosition(Vector2 normalized)
    {
        if (!content.Exists())
            return;
        // The content may have received new entries in this frame.
        LayoutPass.Rebuild(content);
        Rect viewRect = view.rect,
            contentRect = GetContentRect();
        Vector2 offset = new(
            float.IsNaN(normalized.x) || contentRect.width <= viewRect.width
                ? 0f
                : viewRect.x - normalized.x * (contentRect.width - viewRect.width) - contentRect.x,
            float.IsNaN(normalized.y) || contentRect.height <= viewRect.height
                ? 0f
                : viewRect.y - normalized.y * (contentRect.height - viewRect.height) - contentRect.y
        );
        StopMovement();
        content.anchoredPosition += offset;
    }

    /// <summary>
    /// Returns the correction that is needed after the content was moved by <paramref name="offset"/>, so that there is no
    /// empty space beyond its edges.
    /// </summary>
    Vector2 GetEdgeCorrection(Vector2 offset)
    {
        Rect viewRect = view.rect,
            contentRect = GetContentRect();
        return new(
            horizontal
                ? GetEdgeCorrection(
                    contentRect.xMin + offset.x,
                    contentRect.xMax + offset.x,
                    viewRect.xMin,
                    viewRect.xMax,
                    content!.pivot.x
                )
                : 0f,
            vertical
                ? GetEdgeCorrection(
                    contentRect.yMin + offset.y,
                    contentRect.yMax + offset.y,
                    viewRect.yMin,
                    viewRect.yMax,
                    content!.pivot.y
                )
                : 0f
        );
    }

    static float GetEdgeCorrection(float start, float end, float viewStart, float viewEnd, float pivot)
    {
        const float Tolerance = 0.01f;
        float freeSpace = viewEnd - viewStart - (end - start);
        float correction =
            // Content that is smaller than the viewport is aligned to its pivot.
            freeSpace >= 0f
                ? viewStart + freeSpace * pivot - start
            : start > viewStart ? viewStart - start
            : end < viewEnd ? viewEnd - end
            : 0f;
        return MathF.Abs(correction) < Tolerance ? 0f : correction;
    }

    /// <summary>
    /// Scrolls an element to the center of the viewport, or as near as the edges allow. In lists, which create only visible
    /// items, the neighbors of the element then exist as well.
    /// </summary>
    internal void ScrollIntoView(RectTransform element)
    {
        if (!content.Exists() || !element.IsChildOf(content))
            return;
        Vector2 offset = view.rect.center - GetRectInView(element).center;
        StopMovement();
        SetContentPosition(
            content.anchoredPosition + offset + (edges == ScrollEdges.Open ? Vector2.zero : GetEdgeCorrection(offset))
        );
    }

    /// <summary>Returns the rectangle of the content in the local space of the viewport.</summary>
    Rect GetContentRect() => content.Exists() ? GetRectInView(content) : default;

    Rect GetRectInView(RectTransform element)
    {
        Matrix4x4 toView = GetElementToView(element);
        Rect localRect = element.rect;
        Vector3 a = toView.MultiplyPoint3x4(new(localRect.xMin, localRect.yMin, 0f)),
            b = toView.MultiplyPoint3x4(new(localRect.xMax, localRect.yMax, 0f));
        return Rect.MinMaxRect(MathF.Min(a.x, b.x), MathF.Min(a.y, b.y), MathF.Max(a.x, b.x), MathF.Max(a.y, b.y));
    }

    /// <summary>
    /// Returns the matrix from an element to the viewport. World space is used only as a last resort, because it has no inverse
    /// while a panel has a scale of zero, for example before it opens.
    /// </summary>
    Matrix4x4 GetElementToView(Transform element)
    {
        Matrix4x4 toView = Matrix4x4.identity;
        for (Transform? current = element; current is not null; current = current.parent)
        {
            if (current == view)
                return toView;
            toView = Matrix4x4.TRS(current.localPosition, current.localRotation, current.localScale) * toView;
        }
        return view.worldToLocalMatrix * element.localToWorldMatrix;
    }
}
