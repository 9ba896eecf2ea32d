namespace NimbraRenderer.RVT;

/// <summary>
/// Numbers the cells of a square so that those of each smaller square in it follow one another: the bits of column and row stand by turns,
/// that of the column first.
/// </summary>
static class MortonOrder
{
    public static int NumberOf(int column, int row) => (int)(Spread((uint)column) | Spread((uint)row) << 1);

    public static (int Column, int Row) CellOf(int number) => (Gather((uint)number), Gather((uint)number >> 1));

    /// <summary>Moves each of the lower 16 bits to twice its place.</summary>
    static uint Spread(uint x)
    {
        x &= 0xFFFF;
        x = (x | x << 8) & 0x00FF00FF;
        x = (x | x << 4) & 0x0F0F0F0F;
        x = (x | x << 2) & 0x33333333;
        return (x | x << 1) & 0x55555555;
    }

    /// <summary>Takes the even bits together again.</summary>
    static int Gather(uint x)
    {
        x &= 0x55555555;
        x = (x | x >> 1) & 0x33333333;
        x = (x | x >> 2) & 0x0F0F0F0F;
        x = (x | x >> 4) & 0x00FF00FF;
        return (int)((x | x >> 8) & 0x0000FFFF);
    }
}
