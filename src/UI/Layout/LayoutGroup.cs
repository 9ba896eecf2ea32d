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
public abstract class LayoutGroup : LayoutPart, ILayoutElement
{
    readonly List<RectTransform> children = [];

    /// <summary>The lengths of the children when they were measured.</summary>
    readonly List<float> lengths = [];
    Wants width;
    Wants height;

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

    public float minWidth => width.Min;
    public float preferredWidth => width.Preferred;
    public float flexibleWidth => width.Flexible;
    public float minHeight => height.Min;
    public float preferredHeight => height.Preferred;
    public float flexibleHeight => height.Flexible;
    public int layoutPriority => 0;

    public override void OnSizeChanged()
    {
        base.OnSizeChanged();
        LayoutPass.NoteSize(rectTransform);
    }

    /// <summary>Calculates the required size after all children were measured.</summary>
    internal void Measure(Axis axis)
    {
        CollectChildren();
        lengths.Clear();
        foreach (RectTransform child in children)
            lengths.Add(LengthOf(child, axis));
        float free = Padding(axis);
        Wants wants = Measure(axis, CollectionsMarshal.AsSpan(children));
        wants = wants with { Min = wants.Min + free, Preferred = wants.Preferred + free };
        if (axis == Axis.Horizontal)
            width = wants;
        else
            height = wants;
    }

    /// <summary>Positions and resizes the children after the parent layouts were updated.</summary>
    internal void Arrange(Axis axis)
    {
        Wants wants = axis == Axis.Horizontal ? width : height;
        float length = LengthOf(rectTransform, axis);
        // The layout has the length of its children, because of a size fitter or a parent layout. Keep the children that stretch
        // with the layout at their measured length. Otherwise each would enlarge the other endlessly.
        if (MathF.Min(MathF.Abs(length - wants.Preferred), MathF.Abs(length - wants.Min)) < 0.01f)
            for (int i = 0; i < children.Count; i++)
                if (LengthOf(children[i], axis) != lengths[i])
                    children[i].SetSizeWithCurrentAnchors(axis, lengths[i]);
        Arrange(axis, CollectionsMarshal.AsSpan(children), LengthInside(axis));
    }

    /// <summary>Returns the size that all children need together, without the padding.</summary>
    private protected abstract Wants Measure(Axis axis, ReadOnlySpan<RectTransform> children);

    /// <param name="length">The length of the area within the padding.</param>
    private protected abstract void Arrange(Axis axis, ReadOnlySpan<RectTransform> children, float length);

    /// <summary>
    /// Positions and resizes a child. <paramref name="from"/> is the distance from the left or upper edge of the area within the
    /// padding.
    /// </summary>
    private protected void Put(RectTransform child, Axis axis, float from, float length)
    {
        child.SetSizeWithCurrentAnchors(axis, length);
        Rect area = rectTransform.rect;
        Vector3 at = child.localPosition;
        if (axis == Axis.Horizontal)
            at.x = area.xMin + padding.x + from + length * child.pivot.x;
        else
            at.y = area.yMax - padding.w - from - length * (1f - child.pivot.y);
        if (!at.Equals(child.localPosition))
            child.localPosition = at;
    }

    /// <summary>Returns the fraction of the free space that is before the children.</summary>
    private protected float Share(Axis axis) =>
        (axis == Axis.Horizontal ? (int)childAlignment % 3 : (int)childAlignment / 3) * 0.5f;

    private protected float LengthInside(Axis axis) => LengthOf(rectTransform, axis) - Padding(axis);

    static float LengthOf(RectTransform element, Axis axis) => axis == Axis.Horizontal ? element.rect.width : element.rect.height;

    float Padding(Axis axis) => axis == Axis.Horizontal ? padding.x + padding.z : padding.y + padding.w;

    void CollectChildren()
    {
        children.Clear();
        for (int i = 0; i < transform.childCount; i++)
            if (transform.GetChild(i) is RectTransform child && child.sceneObject.activeSelf && !IsLeftOut(child))
                children.Add(child);
    }

    static bool IsLeftOut(RectTransform child)
    {
        foreach (UIComponent component in child.Elements)
            if (component is LayoutElement { ignoreLayout: true })
                return true;
        return false;
    }
}
