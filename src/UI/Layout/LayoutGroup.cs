using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>Where something stands in a space that is larger than it.</summary>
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

/// <summary>Base of the layouts, which give the objects right below theirs a place and a size.</summary>
[ScriptApi]
public abstract class LayoutGroup : LayoutPart, ILayoutElement
{
    readonly List<RectTransform> children = [];

    /// <summary>How long the children were when they were measured.</summary>
    readonly List<float> lengths = [];
    Wants width;
    Wants height;

    /// <summary>The space at the left, bottom, right and top that stays free.</summary>
    [Stored]
    public Vector4 padding
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>Where the objects stand when there is more space than they take.</summary>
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

    /// <summary>Finds out what the object wants, when all below it know that.</summary>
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

    /// <summary>Gives sizes and places, after those above it have got theirs.</summary>
    internal void Arrange(Axis axis)
    {
        Wants wants = axis == Axis.Horizontal ? width : height;
        float length = LengthOf(rectTransform, axis);
        // It has taken on the length of what stands in it, by its fitter or by the layout above it. Where that stretches with it, one would
        // make the other grow without end.
        if (MathF.Min(MathF.Abs(length - wants.Preferred), MathF.Abs(length - wants.Min)) < 0.01f)
            for (int i = 0; i < children.Count; i++)
                if (LengthOf(children[i], axis) != lengths[i])
                    children[i].SetSizeWithCurrentAnchors(axis, lengths[i]);
        Arrange(axis, CollectionsMarshal.AsSpan(children), LengthInside(axis));
    }

    /// <summary>What all objects want together, without the padding.</summary>
    private protected abstract Wants Measure(Axis axis, ReadOnlySpan<RectTransform> children);

    /// <param name="length">The length of the space within the padding.</param>
    private protected abstract void Arrange(Axis axis, ReadOnlySpan<RectTransform> children, float length);

    /// <summary>Puts an object so far behind the beginning, which is at the left and at the top.</summary>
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

    /// <summary>The part of the free space that lies before the objects.</summary>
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
