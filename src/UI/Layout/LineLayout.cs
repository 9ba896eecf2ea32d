namespace Engine.UI;

/// <summary>
/// The base class for rows and columns. Children get their preferred size. Remaining space is distributed among the flexible
/// children. If there is too little space, all children shrink toward their minimum size.
/// </summary>
[ScriptApi]
public abstract class LineLayout : LayoutGroup
{
    /// <summary>Gets or sets the space between the children.</summary>
    [Stored]
    public float spacing
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>Gets or sets whether all children have the height of the row or the width of the column.</summary>
    [Stored]
    public bool fillAcross
    {
        get;
        set => Set(ref field, value);
    }

    private protected abstract Axis Direction { get; }

    private protected override LayoutSize Measure(Axis axis, ReadOnlySpan<RectTransform> children)
    {
        LayoutSize total = default;
        foreach (RectTransform child in children)
        {
            var childSize = LayoutSize.Get(child, axis);
            total =
                axis == Direction
                    ? new(total.Min + childSize.Min, total.Preferred + childSize.Preferred, total.Flexible + childSize.Flexible)
                    : new(
                        MathF.Max(total.Min, childSize.Min),
                        MathF.Max(total.Preferred, childSize.Preferred),
                        MathF.Max(total.Flexible, childSize.Flexible)
                    );
        }
        float gaps = axis == Direction ? spacing * Math.Max(children.Length - 1, 0) : 0f;
        return total with { Min = total.Min + gaps, Preferred = total.Preferred + gaps };
    }

    private protected override void Arrange(Axis axis, ReadOnlySpan<RectTransform> children, float length)
    {
        if (axis == Direction)
            ArrangeLine(axis, children, length);
        else
            foreach (RectTransform child in children)
            {
                var childSize = LayoutSize.Get(child, axis);
                float childLength =
                    fillAcross || childSize.Flexible > 0f ? length : Math.Clamp(length, childSize.Min, childSize.Preferred);
                PositionChild(child, axis, (length - childLength) * GetAlignmentFraction(axis), childLength);
            }
    }

    void ArrangeLine(Axis axis, ReadOnlySpan<RectTransform> children, float length)
    {
        LayoutSize total = Measure(axis, children);
        float remaining = length - total.Preferred;
        float shrinkFraction =
            remaining < 0f && total.Preferred > total.Min ? MathF.Min(-remaining / (total.Preferred - total.Min), 1f) : 0f;
        float lengthPerWeight = remaining > 0f && total.Flexible > 0f ? remaining / total.Flexible : 0f;
        float position = remaining > 0f && total.Flexible == 0f ? remaining * GetAlignmentFraction(axis) : 0f;
        foreach (RectTransform child in children)
        {
            var childSize = LayoutSize.Get(child, axis);
            float childLength =
                childSize.Preferred
                - (childSize.Preferred - childSize.Min) * shrinkFraction
                + childSize.Flexible * lengthPerWeight;
            PositionChild(child, axis, position, childLength);
            position += childLength + spacing;
        }
    }
}

/// <summary>Arranges the child objects in a row from left to right.</summary>
[ScriptApi]
public sealed class RowLayout : LineLayout
{
    private protected override Axis Direction => Axis.Horizontal;
}

/// <summary>Arranges the child objects in a column from top to bottom.</summary>
[ScriptApi]
public sealed class ColumnLayout : LineLayout
{
    private protected override Axis Direction => Axis.Vertical;
}
