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

    /// <summary>Gets or sets the number of columns, or 0 for as many as fit or as <see cref="rows"/> requires.</summary>
    [Stored]
    public int columns
    {
        get;
        set => Set(ref field, value);
    }

    /// <summary>
    /// Gets or sets the number of rows, or 0 for as many as necessary. Has no effect if <see cref="columns"/> is set.
    /// </summary>
    [Stored]
    public int rows
    {
        get;
        set => Set(ref field, value);
    }

    private protected override LayoutSize Measure(Axis axis, ReadOnlySpan<RectTransform> children)
    {
        int count = GetCellCount(axis, children.Length);
        bool isWidthFree = axis == Axis.Horizontal && columns <= 0 && rows <= 0;
        // If the width is free, prefer a grid that is almost square.
        float preferred = GetLength(axis, isWidthFree ? (int)MathF.Ceiling(MathF.Sqrt(children.Length)) : count);
        return new(isWidthFree ? GetLength(axis, Math.Min(children.Length, 1)) : preferred, preferred, 0f);
    }

    private protected override void Arrange(Axis axis, ReadOnlySpan<RectTransform> children, float length)
    {
        int count = GetCellCount(axis, children.Length);
        bool isLineDirection = axis == Axis.Horizontal == FillsRows;
        int cellsPerLine = FillsRows
            ? GetCellCount(Axis.Horizontal, children.Length)
            : GetCellCount(Axis.Vertical, children.Length);
        float step = GetCellLength(axis) + GetSpacing(axis);
        float start = MathF.Max(length - GetLength(axis, count), 0f) * GetAlignmentFraction(axis);
        for (int i = 0; i < children.Length; i++)
            PositionChild(
                children[i],
                axis,
                start + (isLineDirection ? i % cellsPerLine : i / cellsPerLine) * step,
                GetCellLength(axis)
            );
    }

    bool FillsRows => rows <= 0 || columns > 0;

    /// <summary>Returns the number of columns (horizontal) or rows (vertical).</summary>
    int GetCellCount(Axis axis, int children)
    {
        int cellsPerLine =
            columns > 0 ? columns
            : rows > 0 ? rows
            : Math.Max(
                (int)((GetInnerLength(Axis.Horizontal) + spacing.x + 0.001f) / MathF.Max(cellSize.x + spacing.x, 0.001f)),
                1
            );
        bool isLineDirection = axis == Axis.Horizontal == FillsRows;
        return isLineDirection ? Math.Min(cellsPerLine, Math.Max(children, 1)) : (children + cellsPerLine - 1) / cellsPerLine;
    }

    float GetLength(Axis axis, int cells) => cells > 0 ? cells * (GetCellLength(axis) + GetSpacing(axis)) - GetSpacing(axis) : 0f;

    float GetCellLength(Axis axis) => axis == Axis.Horizontal ? cellSize.x : cellSize.y;

    float GetSpacing(Axis axis) => axis == Axis.Horizontal ? spacing.x : spacing.y;
}
