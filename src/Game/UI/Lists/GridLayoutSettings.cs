using Engine;

namespace VoskEngine;

/// <summary>The layout of a <see cref="GridScrollList"/>: padding, gaps, and the number of columns or rows.</summary>
[ScriptApi]
[Stored]
public sealed class GridLayoutSettings
{
    public float paddingLeft;
    public float paddingRight;
    public float paddingTop;
    public float paddingBottom;
    public float gapX;
    public float gapY;
    public EGridConstraint constraint;

    /// <summary>
    /// The number of columns or rows. With <see cref="EGridConstraint.FLEXIBLE"/>, the list sets it to the number of columns that
    /// fit.
    /// </summary>
    public int constraintCount = 2;
}

[ScriptApi]
public enum EGridConstraint
{
    /// <summary>The number of columns depends on the width of the viewport.</summary>
    FLEXIBLE = 0,
    FIXED_COLUMN_COUNT = 1,

    /// <summary>The number of rows is fixed, and the columns are filled one after the other.</summary>
    FIXED_ROW_COUNT = 2,
}
