using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>Specifies the alignment of an object in a larger area.</summary>
[ScriptApi]
public enum Alignment
{
    UpperLeft = 0,
    UpperCenter = 1,
    UpperRight = 2,
    MiddleLeft = 3,
    MiddleCenter = 4,
    MiddleRight = 5,
    LowerLeft = 6,
    LowerCenter = 7,
    LowerRight = 8,
}

/// <summary>The base class for layouts, which position and resize the child objects.</summary>
[ScriptApi]
public abstract class LayoutGroup : LayoutComponent, ILayoutElement
{
    readonly List<RectTransform> children = [];

    /// <summary>The lengths of the children when they were measured.</summary>
    readonly List<float> childLengths = [];
    LayoutSize horizontalSize;
    LayoutSize verticalSize;

    /// <summary>Gets or sets the free space at the left, bottom, right and top.</summary>
    [Stored]
    public Vector4 padding
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>Gets or sets how the children are aligned if there is more space than they need.</summary>
    [Stored]
    public Alignment childAlignment
    {
        get;
        set => Set(ref field, value);
    }

    public float minWidth => horizontalSize.Min;
    public float preferredWidth => horizontalSize.Preferred;
    public float flexibleWidth => horizontalSize.Flexible;
    public float minHeight => verticalSize.Min;
    public float preferredHeight => verticalSize.Preferred;
    public float flexibleHeight => verticalSize.Flexible;
    public int layoutPriority => 0;

    public override void OnSizeChanged()
    {
        base.OnSizeChanged();
        LayoutPass.MarkSizeChanged(rectTransform);
    }

    /// <summary>Calculates the required size after all children were measured.</summary>
    internal void Measure(Axis axis)
    {
        CollectChildren();
        childLengths.Clear();
        foreach (RectTransform child in children)
            childLengths.Add(GetLength(child, axis));
        float paddingLength = GetPadding(axis);
        LayoutSize requiredSize = Measure(axis, CollectionsMarshal.AsSpan(children));
        requiredSize = requiredSize with
        {
            Min = requiredSize.Min + paddingLength,
            Preferred = requiredSize.Preferred + paddingLength,
        };
        if (axis == Axis.Horizontal)
            horizontalSize = requiredSize;
        else
            verticalSize = requiredSize;
    }

    /// <summary>Positions and resizes the children after the parent layouts were updated.</summary>
    internal void Arrange(Axis axis)
    {
        LayoutSize requiredSize = axis == Axis.Horizontal ? horizontalSize : verticalSize;
        float length = GetLength(rectTransform, axis);
        // The layout has the length of its children, because of a size fitter or a parent layout. Keep the children that stretch
        // with the layout at their measured length. Otherwise each would enlarge the other endlessly.
        if (MathF.Min(MathF.Abs(length - requiredSize.Preferred), MathF.Abs(length - requiredSize.Min)) < 0.01f)
            for (int i = 0; i < children.Count; i++)
                if (GetLength(children[i], axis) != childLengths[i])
                    children[i].SetSizeWithCurrentAnchors(axis, childLengths[i]);
        Arrange(axis, CollectionsMarshal.AsSpan(children), GetInnerLength(axis));
    }

    /// <summary>Returns the size that all children need together, without the padding.</summary>
    private protected abstract LayoutSize Measure(Axis axis, ReadOnlySpan<RectTransform> children);

    /// <param name="length">The length of the area within the padding.</param>
    private protected abstract void Arrange(Axis axis, ReadOnlySpan<RectTransform> children, float length);

    /// <summary>
    /// Positions and resizes a child. <paramref name="start"/> is the distance from the left or upper edge of the area within the
    /// padding.
    /// </summary>
    private protected void PositionChild(RectTransform child, Axis axis, float start, float length)
    {
        child.SetSizeWithCurrentAnchors(axis, length);
        Rect area = rectTransform.rect;
        Vector3 position = child.localPosition;
        if (axis == Axis.Horizontal)
            position.x = area.xMin + padding.x + start + length * child.pivot.x;
        else
            position.y = area.yMax - padding.w - start - length * (1f - child.pivot.y);
        if (!position.Equals(child.localPosition))
            child.localPosition = position;
    }

    /// <summary>Returns the fraction of the free space that is before the children.</summary>
    private protected float GetAlignmentFraction(Axis axis) =>
        (axis == Axis.Horizontal ? (int)childAlignment % 3 : (int)childAlignment / 3) * 0.5f;

    private protected float GetInnerLength(Axis axis) => GetLength(rectTransform, axis) - GetPadding(axis);

    static float GetLength(RectTransform element, Axis axis) =>
        axis == Axis.Horizontal ? element.rect.width : element.rect.height;

    float GetPadding(Axis axis) => axis == Axis.Horizontal ? padding.x + padding.z : padding.y + padding.w;

    void CollectChildren()
    {
        children.Clear();
        for (int i = 0; i < transform.childCount; i++)
            if (transform.GetChild(i) is RectTransform child && child.sceneObject.activeSelf && !IsIgnored(child))
                children.Add(child);
    }

    static bool IsIgnored(RectTransform child)
    {
        foreach (UIComponent component in child.Elements)
            if (component is LayoutElement { ignoreLayout: true })
                return true;
        return false;
    }
}
