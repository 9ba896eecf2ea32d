namespace Engine.UI;

/// <summary>
/// Arranges the child objects in cells of the same size. By default, it fills row after row with as many columns as fit. If only
/// <see cref="rows"/> is set, it fills column after column.
/// </summary>
[ScriptApi]
public sealed class GridLayout : LayoutGroup
{
    [Stored]
    public Vector2 cellSize
    {
        get;
        set => Set(ref field, value);
    } = new(100f, 100f);

    /// <summary>Gets or sets the space between the cells.</summary>
    [Stored]
    public Vector2 spacing
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>Gets or sets the number of columns, or 0 for as many as fit.</summary>
    [Stored]
    public int columns
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>Gets or sets the number of rows, or 0 for as many as necessary.</summary>
    [Stored]
    public int rows
    {
        get;
        set => Set(ref field, value);
    }

    private protected override Wants Measure(Axis axis, ReadOnlySpan<RectTransform> children)
    {
        int count = CountAlong(axis, children.Length);
        bool isFree = axis == Axis.Horizontal && columns <= 0 && rows <= 0;
        // If the width is free, prefer a grid that is almost square.
        float preferred = Length(axis, isFree ? (int)MathF.Ceiling(MathF.Sqrt(children.Length)) : count);
        return new(isFree ? Length(axis, Math.Min(children.Length, 1)) : preferred, preferred, 0f);
    }

    private protected override void Arrange(Axis axis, ReadOnlySpan<RectTransform> children, float length)
    {
        int count = CountAlong(axis, children.Length);
        bool isAcross = axis == Axis.Horizontal == IsByRow;
        int line = IsByRow ? CountAlong(Axis.Horizontal, children.Length) : CountAlong(Axis.Vertical, children.Length);
        float step = Size(axis) + Gap(axis);
        float from = MathF.Max(length - Length(axis, count), 0f) * Share(axis);
        for (int i = 0; i < children.Length; i++)
            Put(children[i], axis, from + (isAcross ? i % line : i / line) * step, Size(axis));
    }

    bool IsByRow => rows <= 0 || columns > 0;

    /// <summary>Returns the number of columns (horizontal) or rows (vertical).</summary>
    int CountAlong(Axis axis, int children)
    {
        int line =
            columns > 0 ? columns
            : rows > 0 ? rows
            : Math.Max(
                (int)((LengthInside(Axis.Horizontal) + spacing.x + 0.001f) / MathF.Max(cellSize.x + spacing.x, 0.001f)),
                1
            );
        bool isAcross = axis == Axis.Horizontal == IsByRow;
        return isAcross ? Math.Min(line, Math.Max(children, 1)) : (children + line - 1) / line;
    }

    float Length(Axis axis, int cells) => cells > 0 ? cells * (Size(axis) + Gap(axis)) - Gap(axis) : 0f;

    float Size(Axis axis) => axis == Axis.Horizontal ? cellSize.x : cellSize.y;

    float Gap(Axis axis) => axis == Axis.Horizontal ? spacing.x : spacing.y;
}
