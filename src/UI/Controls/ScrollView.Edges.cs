namespace Engine.UI;

// Calculates the edges of the content in the local space of the viewport.
public sealed partial class ScrollView
{
    /// <summary>
    /// Gets or sets the scroll position, from (0, 0) at the lower left corner of the content to (1, 1) at its upper right corner.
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
        get => PartOf(view.rect.width, Extent().x, Extent().width, view.rect.xMin, 0f);
        set => GoTo(new(value, float.NaN));
    }

    public float verticalNormalizedPosition
    {
        get => PartOf(view.rect.height, Extent().y, Extent().height, view.rect.yMin, 1f);
        set => GoTo(new(float.NaN, value));
    }

    static float PartOf(float seen, float start, float length, float viewStart, float whenAllIsSeen) =>
        length <= seen ? whenAllIsSeen : (viewStart - start) / (length - seen);

    void GoTo(Vector2 part)
    {
        if (!content.Exists())
            return;
        // The content may have received new entries in this frame.
        LayoutPass.Rebuild(content);
        Rect seen = view.rect,
            all = Extent();
        Vector2 way = new(
            float.IsNaN(part.x) || all.width <= seen.width ? 0f : seen.x - part.x * (all.width - seen.width) - all.x,
            float.IsNaN(part.y) || all.height <= seen.height ? 0f : seen.y - part.y * (all.height - seen.height) - all.y
        );
        StopMovement();
        content.anchoredPosition += way;
    }

    /// <summary>
    /// Returns the offset that moves the content back to its edges after it has been moved by <paramref name="moved"/>.
    /// </summary>
    Vector2 WayBack(Vector2 moved)
    {
        Rect seen = view.rect,
            all = Extent();
        return new(
            horizontal ? WayBack(all.xMin + moved.x, all.xMax + moved.x, seen.xMin, seen.xMax, content!.pivot.x) : 0f,
            vertical ? WayBack(all.yMin + moved.y, all.yMax + moved.y, seen.yMin, seen.yMax, content!.pivot.y) : 0f
        );
    }

    static float WayBack(float start, float end, float seenStart, float seenEnd, float pivot)
    {
        const float Rounding = 0.01f;
        float spare = seenEnd - seenStart - (end - start);
        float way =
            // Content that is smaller than the viewport is aligned to its pivot.
            spare >= 0f
                ? seenStart + spare * pivot - start
            : start > seenStart ? seenStart - start
            : end < seenEnd ? seenEnd - end
            : 0f;
        return MathF.Abs(way) < Rounding ? 0f : way;
    }

    /// <summary>
    /// Scrolls an element to the center of the viewport, or as near as the edges allow. In lists, which create only visible
    /// items, the neighbors of the element then exist as well.
    /// </summary>
    internal void Show(RectTransform element)
    {
        if (!content.Exists() || !element.IsChildOf(content))
            return;
        Vector2 way = view.rect.center - PlaceOf(element).center;
        StopMovement();
        MoveTo(content.anchoredPosition + way + (edges == ScrollEdges.Open ? Vector2.zero : WayBack(way)));
    }

    /// <summary>Returns the rectangle of the content in the local space of the viewport.</summary>
    Rect Extent() => content.Exists() ? PlaceOf(content) : default;

    Rect PlaceOf(RectTransform element)
    {
        Matrix4x4 toView = FromContent(element);
        Rect own = element.rect;
        Vector3 a = toView.MultiplyPoint3x4(new(own.xMin, own.yMin, 0f)),
            b = toView.MultiplyPoint3x4(new(own.xMax, own.yMax, 0f));
        return Rect.MinMaxRect(MathF.Min(a.x, b.x), MathF.Min(a.y, b.y), MathF.Max(a.x, b.x), MathF.Max(a.y, b.y));
    }

    /// <summary>
    /// Returns the matrix from an element to the viewport. World space is used only as a last resort, because it has no inverse
    /// while a panel has a scale of zero, for example before it opens.
    /// </summary>
    Matrix4x4 FromContent(Transform element)
    {
        Matrix4x4 toView = Matrix4x4.identity;
        for (Transform? at = element; at is not null; at = at.parent)
        {
            if (at == view)
                return toView;
            toView = Matrix4x4.TRS(at.localPosition, at.localRotation, at.localScale) * toView;
        }
        return view.worldToLocalMatrix * element.localToWorldMatrix;
    }
}
