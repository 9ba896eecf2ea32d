using Engine;

namespace VoskEngine;

/// <summary>How a <see cref="GridScrollList"/> is laid out.</summary>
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

    /// <summary>The number of columns or rows. With <see cref="EGridConstraint.FLEXIBLE"/> the list writes it here.</summary>
    public int constraintCount = 2;
}

[ScriptApi]
public enum EGridConstraint
{
    /// <summary>As many columns as fit into the view.</summary>
    FLEXIBLE = 0,
    FIXED_COLUMN_COUNT = 1,

    /// <summary>The columns are filled one after the other.</summary>
    FIXED_ROW_COUNT = 2,
}
