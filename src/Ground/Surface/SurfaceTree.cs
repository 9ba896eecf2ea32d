using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Selects the parts of the terrain mesh. Parts near a camera are smaller and finer; all have the same number of cells. Lengths
/// are in cells of the finest level.
/// </summary>
/// <remarks> Distances are measured along the longer axis of the map. From 3/4 of its maximum distance on, a level morphs into
/// the shape of the next one, see content/shaders/include/LandShape.glsl. Neighboring parts only fit together if each level
/// starts no earlier than the previous one ends, and still has its own shape there. Therefore, a level extends at least as far as
/// the width of 4 parts. </remarks>
sealed class SurfaceTree
{
    const int MaxCells = 32;

    readonly ChunkPyramid chunks;
    readonly int chunkSize;
    readonly int maxCellSize;
    readonly List<SurfacePart> parts = [];

    /// <param name="chunkSize">The side length of a chunk in cells. Must be a power of two.</param>
    /// <param name="finestDistance">The maximum distance of the finest level. It doubles with each further level.</param>
    public SurfaceTree(ChunkPyramid chunks, int chunkSize, float finestDistance)
    {
        (this.chunks, this.chunkSize) = (chunks, chunkSize);
        CellsPerSide = 1 << int.Log2(int.Clamp((int)finestDistance / 4, 1, int.Min(MaxCells, chunkSize)));
        FinestDistance = MathF.Max(finestDistance, 4f * CellsPerSide);
        // Next to missing chunks, the edge of the terrain has the same shape at every level.
        maxCellSize = int.Max(chunkSize / 2, 1);
    }

    /// <summary>Gets the number of cells along the side of a part.</summary>
    public int CellsPerSide { get; }

    /// <summary>Gets the maximum distance at which the finest cells are used.</summary>
    public float FinestDistance { get; }

    /// <summary>
    /// Returns the mesh parts for the given camera positions; the nearest camera determines the level. The result is valid until
    /// the next call.
    /// </summary>
    /// <param name="cameraPositions">
    /// The x and z coordinates of each camera, and its height above the highest terrain, which is the minimum distance to
    /// everything below.
    /// </param>
    public ReadOnlySpan<SurfacePart> SelectParts(ReadOnlySpan<Vector3> cameraPositions)
    {
        parts.Clear();
        AddParts(0, 0, chunks.SideLength * chunkSize, cameraPositions);
        return CollectionsMarshal.AsSpan(parts);
    }

    /// <summary>Returns the smallest square of chunks that contains a part.</summary>
    public ref readonly ChunkPyramid.Square GetSquare(int x, int z, int size) =>
        ref chunks.GetSquare(x / chunkSize, z / chunkSize, int.Log2(int.Max(size / chunkSize, 1)));

    void AddParts(int x, int z, int size, ReadOnlySpan<Vector3> cameraPositions)
    {
        if (GetSquare(x, z, size).ChunkCount == 0)
            return;
        int cellSize = size / CellsPerSide;
        bool isTooCoarse =
            cellSize > 1
            && (cellSize > maxCellSize || GetDistance(x, z, size, cameraPositions) < FinestDistance * (cellSize / 2));
        if (!isTooCoarse)
        {
            AddWithoutHoles(x, z, size, cellSize);
            return;
        }
        size /= 2;
        for (int i = 0; i < 4; i++)
            AddParts(x + (i & 1) * size, z + (i >> 1) * size, size, cameraPositions);
    }

    /// <summary>Adds a part. Around missing chunks, it is divided into smaller parts with the same cell size.</summary>
    void AddWithoutHoles(int x, int z, int size, int cellSize)
    {
        int chunksPerSide = int.Max(size / chunkSize, 1);
        int chunkCount = GetSquare(x, z, size).ChunkCount;
        if (chunkCount == chunksPerSide * chunksPerSide)
            parts.Add(new(x, z, size, cellSize));
        if (chunkCount == 0 || chunkCount == chunksPerSide * chunksPerSide)
            return;
        size /= 2;
        for (int i = 0; i < 4; i++)
            AddWithoutHoles(x + (i & 1) * size, z + (i >> 1) * size, size, cellSize);
    }

    static float GetDistance(int x, int z, int size, ReadOnlySpan<Vector3> cameraPositions)
    {
        float nearest = float.MaxValue;
        foreach (Vector3 cameraPosition in cameraPositions)
        {
            float distanceX = MathF.Max(x - cameraPosition.x, cameraPosition.x - (x + size));
            float distanceZ = MathF.Max(z - cameraPosition.y, cameraPosition.y - (z + size));
            nearest = MathF.Min(nearest, MathF.Max(MathF.Max(distanceX, distanceZ), MathF.Max(cameraPosition.z, 0f)));
        }
        return nearest;
    }
}
