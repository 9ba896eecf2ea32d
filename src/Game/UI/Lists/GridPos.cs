namespace VoskEngine;

/// <summary>A cell of a grid: its column, its row, its position and the index of its entry.</summary>
public record struct GridPos
{
    /// <summary>The column index.</summary>
    public int x;

    /// <summary>The row index.</summary>
    public int y;
    public float pixelX;
    public float pixelY;

    /// <summary>
    /// The index of the entry in the cell. Entries fill the grid row by row, unless <see cref="AxisFlip"/> was called.
    /// </summary>
    public int index;
    public int _gridRowCount;
    public int _gridColCount;
    public float _gridW;
    public float _gridH;

    /// <summary>Creates a cell. The column and the row are limited to the grid; the position and the index are not.</summary>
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

    /// <summary>Returns the cell that is the given number of columns and rows away in the same grid.</summary>
    public readonly GridPos Offset(int columns, int rows) =>
        new(x + columns, y + rows, _gridColCount, _gridRowCount, _gridW, _gridH);

    /// <summary>Calculates the index for a grid that is filled column by column.</summary>
    public void AxisFlip() => index = _gridRowCount * x + y;
}
