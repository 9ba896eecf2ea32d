namespace Engine.UI;

/// <summary>
/// Base of rows and columns. Objects get the size that they want; what is left over goes to the flexible ones, and where there is too
/// little, all shrink towards their least size.
/// </summary>
[ScriptApi]
public abstract class LineLayout : LayoutGroup
{
    /// <summary>The space between one object and the next.</summary>
    [Stored]
    public float spacing
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>All objects are as high as the row or as wide as the column.</summary>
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

/// <summary>Puts the objects below its own side by side, from the left to the right.</summary>
[ScriptApi]
public sealed class RowLayout : LineLayout
{
    private protected override Axis Direction => Axis.Horizontal;
}

/// <summary>Puts the objects below its own under each other, from the top to the bottom.</summary>
[ScriptApi]
public sealed class ColumnLayout : LineLayout
{
    private protected override Axis Direction => Axis.Vertical;
}
