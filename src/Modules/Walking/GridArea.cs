namespace Modules.Walking;

/// <summary>A rectangle of cells, its edges included.</summary>
readonly record struct GridArea(int MinX, int MinZ, int MaxX, int MaxZ)
{
    /// <summary>How many columns a cell is outside.</summary>
    public int Columns(int x) => Math.Max(Math.Max(MinX - x, x - MaxX), 0);

    /// <summary>How many rows a cell is outside.</summary>
    public int Rows(int z) => Math.Max(Math.Max(MinZ - z, z - MaxZ), 0);

    public bool Contains(int x, int z) => Columns(x) + Rows(z) == 0;

    /// <summary>The cells no farther away than a distance, which may be any number.</summary>
    public GridArea Grow(int distance)
    {
        distance = Math.Min(distance, int.MaxValue / 2);
        return new(MinX - distance, MinZ - distance, MaxX + distance, MaxZ + distance);
    }
}
