namespace Engine.UI;

// Where the content ends, in the space of the view.
public sealed partial class ScrollView
{
    /// <summary>From (0, 0), where the lower left corner of the content is seen, to (1, 1), its upper right one.</summary>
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
        // The content may have got entries in this very frame.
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

    /// <summary>The way that the content would have to go so that nothing beyond its ends is seen, after it has been moved.</summary>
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
            // What is smaller than the view stays at the side that it hangs on.
            spare >= 0f
                ? seenStart + spare * pivot - start
            : start > seenStart ? seenStart - start
            : end < seenEnd ? seenEnd - end
            : 0f;
        return MathF.Abs(way) < Rounding ? 0f : way;
    }

    /// <summary>
    /// Brings an element of the content to the middle of the view, or as near as the content goes. Lists make only what is seen, and so
    /// the next one is there too.
    /// </summary>
    internal void Show(RectTransform element)
    {
        if (!content.Exists() || !element.IsChildOf(content))
            return;
        Vector2 way = view.rect.center - PlaceOf(element).center;
        StopMovement();
        MoveTo(content.anchoredPosition + way + (edges == ScrollEdges.Open ? Vector2.zero : WayBack(way)));
    }

    /// <summary>The rectangle that the content takes up.</summary>
    Rect Extent() => content.Exists() ? PlaceOf(content) : default;

    Rect PlaceOf(RectTransform element)
    {
        Matrix4x4 toView = FromContent(element);
        Rect own = element.rect;
        Vector3 a = toView.MultiplyPoint3x4(new(own.xMin, own.yMin, 0f)),
            b = toView.MultiplyPoint3x4(new(own.xMax, own.yMax, 0f));
        return Rect.MinMaxRect(MathF.Min(a.x, b.x), MathF.Min(a.y, b.y), MathF.Max(a.x, b.x), MathF.Max(a.y, b.y));
    }

    /// <summary>The way by the world is the last resort: there is none while a panel is shrunk to nothing, as before it grows.</summary>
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
