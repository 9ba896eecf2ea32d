using Engine;

namespace NimbraRenderer.RVT;

/// <summary>Where a map of chunks has ground, and how high that is: for single chunks, and for squares of 4, 16, 64 and so on.</summary>
sealed class ChunkSquares
{
    // Level by level, row by row.
    readonly Square[][] levels;

    /// <param name="heights">The lowest and the highest ground of each chunk, row by row; null: all are between 0 and <paramref name="top"/>.</param>
    /// <param name="isHole">Whether the chunk in a column and a row has no ground.</param>
    public ChunkSquares(Vector2Int size, Vector2[]? heights, float top, Func<int, int, bool> isHole)
    {
        int side = Mathf.NextPowerOfTwo(int.Max(size.x, size.y));
        levels = new Square[int.Log2(side) + 1][];
        levels[0] = new Square[side * side];
        Highest = float.MinValue;
        for (int i = 0; i < levels[0].Length; i++)
        {
            var (x, z) = (i % side, i / side);
            if (x >= size.x || z >= size.y || isHole(x, z))
                continue;
            int chunk = z * size.x + x;
            Vector2 range = heights is not null && chunk < heights.Length ? heights[chunk] : new(0f, top);
            levels[0][i] = new(1, range.x, range.y);
            Highest = MathF.Max(Highest, range.y);
        }
        for (int level = 1; level < levels.Length; level++)
            levels[level] = Gather(levels[level - 1], side >> level);
    }

    /// <summary>Along a side of all: a power of two.</summary>
    public int Side => 1 << levels.Length - 1;

    /// <summary>The highest ground of all.</summary>
    public float Highest { get; }

    /// <summary>The square of 2^<paramref name="level"/> chunks a side that a chunk lies in.</summary>
    public ref readonly Square Around(int x, int z, int level) =>
        ref levels[level][(z >> level) * (Side >> level) + (x >> level)];

    static Square[] Gather(Square[] finer, int side)
    {
        var squares = new Square[side * side];
        for (int i = 0; i < squares.Length; i++)
        {
            int first = i / side * 4 * side + i % side * 2;
            squares[i] = finer[first] + finer[first + 1] + finer[first + 2 * side] + finer[first + 2 * side + 1];
        }
        return squares;
    }

    /// <summary>How many of its chunks have ground, and between which heights that lies.</summary>
    public readonly record struct Square(int Chunks, float Lowest, float Highest)
    {
        public static Square operator +(Square a, Square b) =>
            a.Chunks == 0 ? b
            : b.Chunks == 0 ? a
            : new(a.Chunks + b.Chunks, MathF.Min(a.Lowest, b.Lowest), MathF.Max(a.Highest, b.Highest));
    }
}
