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

    private protected override Wants Measure(Axis axis, ReadOnlySpan<RectTransform> children)
    {
        Wants all = default;
        foreach (RectTransform child in children)
        {
            var one = Wants.Of(child, axis);
            all =
                axis == Direction
                    ? new(all.Min + one.Min, all.Preferred + one.Preferred, all.Flexible + one.Flexible)
                    : new(
                        MathF.Max(all.Min, one.Min),
                        MathF.Max(all.Preferred, one.Preferred),
                        MathF.Max(all.Flexible, one.Flexible)
                    );
        }
        float gaps = axis == Direction ? spacing * Math.Max(children.Length - 1, 0) : 0f;
        return all with { Min = all.Min + gaps, Preferred = all.Preferred + gaps };
    }

    private protected override void Arrange(Axis axis, ReadOnlySpan<RectTransform> children, float length)
    {
        if (axis == Direction)
            ArrangeAlong(axis, children, length);
        else
            foreach (RectTransform child in children)
            {
                var wants = Wants.Of(child, axis);
                float own = fillAcross || wants.Flexible > 0f ? length : Math.Clamp(length, wants.Min, wants.Preferred);
                Put(child, axis, (length - own) * Share(axis), own);
            }
    }

    void ArrangeAlong(Axis axis, ReadOnlySpan<RectTransform> children, float length)
    {
        Wants all = Measure(axis, children);
        float left = length - all.Preferred;
        float shrunk = left < 0f && all.Preferred > all.Min ? MathF.Min(-left / (all.Preferred - all.Min), 1f) : 0f;
        float stretched = left > 0f && all.Flexible > 0f ? left / all.Flexible : 0f;
        float at = left > 0f && all.Flexible == 0f ? left * Share(axis) : 0f;
        foreach (RectTransform child in children)
        {
            var wants = Wants.Of(child, axis);
            float own = wants.Preferred - (wants.Preferred - wants.Min) * shrunk + wants.Flexible * stretched;
            Put(child, axis, at, own);
            at += own + spacing;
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
