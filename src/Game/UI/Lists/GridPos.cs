namespace VoskEngine;

/// <summary>A cell of a grid.</summary>
public record struct GridPos
{
    /// <summary>The column.</summary>
    public int x;

    /// <summary>The row.</summary>
    public int y;
    public float pixelX;
    public float pixelY;

    /// <summary>The entry in the cell, where rows are filled one after the other.</summary>
    public int index;
    public int _gridRowCount;
    public int _gridColCount;
    public float _gridW;
    public float _gridH;

    /// <summary>A column or row beyond the grid becomes its last one.</summary>
    public GridPos(int x, int y, int gridColCount, int gridRowCount, float gridW, float gridH)
    {
        (_gridColCount, _gridRowCount, _gridW, _gridH) = (gridColCount, gridRowCount, gridW, gridH);
        if (gridColCount == 0 || gridRowCount == 0)
        {
            index = -1;
            return;
        }
        (this.x, this.y) = (Math.Min(x, gridColCount - 1), Math.Min(y, gridRowCount - 1));
        (pixelX, pixelY) = (x * gridW, y * gridH);
        index = gridColCount * y + x;
    }

    /// <summary>The cell so many columns and rows further in the same grid.</summary>
    public readonly GridPos Next(int columns, int rows) =>
        new(x + columns, y + rows, _gridColCount, _gridRowCount, _gridW, _gridH);

    /// <summary>Counts down the columns.</summary>
    public void AxisFlip() => index = _gridRowCount * x + y;
}
