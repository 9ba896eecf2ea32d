using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// The existing chunks of a map and their height ranges, stored for single chunks and for squares of 4, 16, 64 and so on.
/// </summary>
sealed class ChunkSquares
{
    // The squares of each level, row by row.
    readonly Square[][] levels;

    /// <param name="heights">
    /// The minimum and maximum height of each chunk, row by row. If null, all chunks range from 0 to <paramref name="top"/>.
    /// </param>
    /// <param name="isHole">Returns whether the chunk in a column and row has no terrain.</param>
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

    /// <summary>Gets the side length of the map in chunks, rounded up to a power of two.</summary>
    public int Side => 1 << levels.Length - 1;

    /// <summary>Gets the maximum height of the map.</summary>
    public float Highest { get; }

    /// <summary>Returns the square with a side length of 2^<paramref name="level"/> chunks that contains a chunk.</summary>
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

    /// <summary>The number of existing chunks in a square and their height range.</summary>
    public readonly record struct Square(int Chunks, float Lowest, float Highest)
    {
        public static Square operator +(Square a, Square b) =>
            a.Chunks == 0 ? b
            : b.Chunks == 0 ? a
            : new(a.Chunks + b.Chunks, MathF.Min(a.Lowest, b.Lowest), MathF.Max(a.Highest, b.Highest));
    }
}
