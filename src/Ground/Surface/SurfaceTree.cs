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
    const int MostCells = 32;

    readonly ChunkSquares ground;
    readonly int chunkSize;
    readonly int largestStep;
    readonly List<SurfacePiece> pieces = [];

    /// <param name="chunkSize">The side length of a chunk in cells. Must be a power of two.</param>
    /// <param name="reach">The maximum distance of the finest level. It doubles with each further level.</param>
    public SurfaceTree(ChunkSquares ground, int chunkSize, float reach)
    {
        (this.ground, this.chunkSize) = (ground, chunkSize);
        Cells = 1 << int.Log2(int.Clamp((int)reach / 4, 1, int.Min(MostCells, chunkSize)));
        Reach = MathF.Max(reach, 4f * Cells);
        // Next to missing chunks, the edge of the terrain has the same shape at every level.
        largestStep = int.Max(chunkSize / 2, 1);
    }

    /// <summary>Gets the number of cells along the side of a part.</summary>
    public int Cells { get; }
    public float Reach { get; }

    /// <summary>
    /// Returns the mesh parts for the given camera positions; the nearest camera determines the level. The result is valid until
    /// the next call.
    /// </summary>
    /// <param name="eyes">
    /// The x and z coordinates of each camera, and its height above the highest terrain, which is the minimum distance to
    /// everything below.
    /// </param>
    public ReadOnlySpan<SurfacePiece> Choose(ReadOnlySpan<Vector3> eyes)
    {
        pieces.Clear();
        Add(0, 0, ground.Side * chunkSize, eyes);
        return CollectionsMarshal.AsSpan(pieces);
    }

    /// <summary>Returns the chunks that contain a part.</summary>
    public ref readonly ChunkSquares.Square GroundOf(int x, int z, int size) =>
        ref ground.Around(x / chunkSize, z / chunkSize, int.Log2(int.Max(size / chunkSize, 1)));

    void Add(int x, int z, int size, ReadOnlySpan<Vector3> eyes)
    {
        if (GroundOf(x, z, size).Chunks == 0)
            return;
        int step = size / Cells;
        bool isTooCoarse = step > 1 && (step > largestStep || Distance(x, z, size, eyes) < Reach * (step / 2));
        if (!isTooCoarse)
        {
            AddWithoutHoles(x, z, size, step);
            return;
        }
        size /= 2;
        for (int i = 0; i < 4; i++)
            Add(x + (i & 1) * size, z + (i >> 1) * size, size, eyes);
    }

    /// <summary>Adds a part. Around missing chunks, it is divided into smaller parts with the same cell size.</summary>
    void AddWithoutHoles(int x, int z, int size, int step)
    {
        int chunks = int.Max(size / chunkSize, 1);
        int filled = GroundOf(x, z, size).Chunks;
        if (filled == chunks * chunks)
            pieces.Add(new(x, z, size, step));
        if (filled == 0 || filled == chunks * chunks)
            return;
        size /= 2;
        for (int i = 0; i < 4; i++)
            AddWithoutHoles(x + (i & 1) * size, z + (i >> 1) * size, size, step);
    }

    static float Distance(int x, int z, int size, ReadOnlySpan<Vector3> eyes)
    {
        float nearest = float.MaxValue;
        foreach (Vector3 eye in eyes)
        {
            float across = MathF.Max(x - eye.x, eye.x - (x + size));
            float along = MathF.Max(z - eye.y, eye.y - (z + size));
            nearest = MathF.Min(nearest, MathF.Max(MathF.Max(across, along), MathF.Max(eye.z, 0f)));
        }
        return nearest;
    }
}
