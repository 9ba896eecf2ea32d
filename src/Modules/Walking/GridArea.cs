namespace Modules.Walking;

/// <summary>A rectangular area of cells, including its edges.</summary>
readonly record struct GridArea(int MinX, int MinZ, int MaxX, int MaxZ)
{
    /// <summary>Returns the number of columns by which a cell is outside the area, or 0 if it is inside.</summary>
    public int ColumnsOutside(int x) => Math.Max(Math.Max(MinX - x, x - MaxX), 0);

    /// <summary>Returns the number of rows by which a cell is outside the area, or 0 if it is inside.</summary>
    public int RowsOutside(int z) => Math.Max(Math.Max(MinZ - z, z - MaxZ), 0);

    public bool Contains(int x, int z) => ColumnsOutside(x) + RowsOutside(z) == 0;

    /// <summary>Returns the area extended by a number of cells on each side. Very large distances are allowed.</summary>
    public GridArea Expand(int distance)
    {
        distance = Math.Min(distance, int.MaxValue / 2);
        return new(MinX - distance, MinZ - distance, MaxX + distance, MaxZ + distance);
    }
}
