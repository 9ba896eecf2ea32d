using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Chooses the pieces that the land's mesh is made of, the finer the nearer they are. All have the same number of cells. Lengths are in
/// cells of the finest level.
/// </summary>
/// <remarks>
/// Distances are those along the longer axis of the map. On its way from 3/4 of its reach to the end of it a level takes on the shape of
/// the next one: see content/shaders/include/LandShape.glsl. So that neighbours fit, a level begins at least where the one before it
/// ends, and there it still has its own shape. For that it reaches as far as 4 pieces are wide.
/// </remarks>
sealed class SurfaceTree
{
    const int MostCells = 32;

    readonly ChunkSquares ground;
    readonly int chunkSize;
    readonly int largestStep;
    readonly List<SurfacePiece> pieces = [];

    /// <param name="chunkSize">A power of two.</param>
    /// <param name="reach">How far the finest level reaches; each further one reaches twice as far as the one before.</param>
    public SurfaceTree(ChunkSquares ground, int chunkSize, float reach)
    {
        (this.ground, this.chunkSize) = (ground, chunkSize);
        Cells = 1 << int.Log2(int.Clamp((int)reach / 4, 1, int.Min(MostCells, chunkSize)));
        Reach = MathF.Max(reach, 4f * Cells);
        // Where a chunk is missing, its neighbours keep their edge at every level.
        largestStep = int.Max(chunkSize / 2, 1);
    }

    /// <summary>How many cells a piece has along a side.</summary>
    public int Cells { get; }
    public float Reach { get; }

    /// <summary>The pieces of all ground around some eyes, of which the nearest counts. They are good until the next call.</summary>
    /// <param name="eyes">Their x, z, and how high they are above all ground: what is below them is that far away too.</param>
    public ReadOnlySpan<SurfacePiece> Choose(ReadOnlySpan<Vector3> eyes)
    {
        pieces.Clear();
        Add(0, 0, ground.Side * chunkSize, eyes);
        return CollectionsMarshal.AsSpan(pieces);
    }

    /// <summary>The chunks that a piece lies in.</summary>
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

    /// <summary>Where chunks are missing, smaller pieces with the same cells leave them out.</summary>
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
