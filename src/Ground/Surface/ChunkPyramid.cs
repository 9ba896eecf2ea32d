using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// The existing chunks of a map and their height ranges, stored for single chunks and for squares of 4, 16, 64 and more chunks.
/// </summary>
sealed class ChunkPyramid
{
    // The squares of each level, row by row.
    readonly Square[][] levels;

    /// <param name="heights">
    /// The minimum and maximum height of each chunk, row by row. If null, all chunks range from 0 to
    /// <paramref name="maxHeight"/>.
    /// </param>
    /// <param name="isHole">Returns whether the chunk in a column and row has no terrain.</param>
    public ChunkPyramid(Vector2Int size, Vector2[]? heights, float maxHeight, Func<int, int, bool> isHole)
    {
        int sideLength = Mathf.NextPowerOfTwo(int.Max(size.x, size.y));
        levels = new Square[int.Log2(sideLength) + 1][];
        levels[0] = new Square[sideLength * sideLength];
        MaxHeight = float.MinValue;
        for (int i = 0; i < levels[0].Length; i++)
        {
            var (x, z) = (i % sideLength, i / sideLength);
            if (x >= size.x || z >= size.y || isHole(x, z))
                continue;
            int chunkIndex = z * size.x + x;
            Vector2 range = heights is not null && chunkIndex < heights.Length ? heights[chunkIndex] : new(0f, maxHeight);
            levels[0][i] = new(1, range.x, range.y);
            MaxHeight = MathF.Max(MaxHeight, range.y);
        }
        for (int level = 1; level < levels.Length; level++)
            levels[level] = CombineSquares(levels[level - 1], sideLength >> level);
    }

    /// <summary>Gets the side length of the map in chunks, rounded up to a power of two.</summary>
    public int SideLength => 1 << levels.Length - 1;

    /// <summary>Gets the maximum height of the terrain above the origin of the map.</summary>
    public float MaxHeight { get; }

    /// <summary>Returns the square with a side length of 2^<paramref name="level"/> chunks that contains a chunk.</summary>
    public ref readonly Square GetSquare(int x, int z, int level) =>
        ref levels[level][(z >> level) * (SideLength >> level) + (x >> level)];

    static Square[] CombineSquares(Square[] finerSquares, int sideLength)
    {
        var squares = new Square[sideLength * sideLength];
        for (int i = 0; i < squares.Length; i++)
        {
            int first = i / sideLength * 4 * sideLength + i % sideLength * 2;
            squares[i] =
                finerSquares[first]
                + finerSquares[first + 1]
                + finerSquares[first + 2 * sideLength]
                + finerSquares[first + 2 * sideLength + 1];
        }
        return squares;
    }

    /// <summary>The number of existing chunks in a square and their height range.</summary>
    public readonly record struct Square(int ChunkCount, float MinHeight, float MaxHeight)
    {
        public static Square operator +(Square a, Square b) =>
            a.ChunkCount == 0 ? b
            : b.ChunkCount == 0 ? a
            : new(a.ChunkCount + b.ChunkCount, MathF.Min(a.MinHeight, b.MinHeight), MathF.Max(a.MaxHeight, b.MaxHeight));
    }
}
