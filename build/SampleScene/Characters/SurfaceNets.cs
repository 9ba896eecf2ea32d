/*
 * Builds the whole mesh in the constructor: SampleDistances fills the grid, then CreateSurface
 * looks for neighboring samples with different signs and adds a quad for each such pair. GetVertex
 * creates the vertex of a cell on first use and caches it, so adjacent quads share vertices. The
 * samples decide the topology, while the final vertex positions are refined with the shape itself.
 */
using Engine;

namespace SampleScene.Characters;

/// <summary>
/// Converts a <see cref="SignedDistance"/> to vertices and triangles on a regular grid, with the surface nets method.
/// </summary>
sealed class SurfaceNets
{
    readonly List<Vector3> positions = [];
    readonly List<int> triangles = [];
    readonly Dictionary<(int, int, int), int> verticesByCell = [];
    readonly SignedDistance shape;
    readonly Vector3 min;
    readonly float cellSize;
    readonly int width;
    readonly int height;
    readonly int depth;
    readonly float[] distances;

    public SurfaceNets(SignedDistance shape, Bounds bounds, float cellSize)
    {
        (this.shape, this.cellSize, min) = (shape, cellSize, bounds.min);
        (width, height, depth) = (GetSampleCount(bounds.size.x), GetSampleCount(bounds.size.y), GetSampleCount(bounds.size.z));
        // The array must be filled before CreateSurface reads it.
        distances = new float[width * height * depth];
        SampleDistances();
        CreateSurface();
    }

    /// <summary>
    /// Each read copies the list, so keep the result instead of reading it in a loop.
    /// </summary>
    public Vector3[] Positions => [.. positions];
    public int[] Triangles => [.. triangles];

    /// <summary>
    /// There is one more sample than cells: a length of 0.5 with cells of 0.006 gives 84 cells and
    /// 85 samples.
    /// </summary>
    int GetSampleCount(float length) => (int)MathF.Ceiling(length / cellSize) + 1;

    /// <summary>
    /// x varies fastest, then y, then z, as in SampleDistances. An x beyond the row would silently
    /// read the next row.
    /// </summary>
    float GetDistance(int x, int y, int z) => distances[(z * height + y) * width + x];

    /// <summary>Samples the distances. Far from the surface, one sample is used for an entire block.</summary>
    void SampleDistances()
    {
        const int Block = 6;
        // Each task writes only its own layers of z, so no lock is needed, but the shape must
        // allow concurrent calls.
        Parallel.For(
            0,
            (depth + Block - 1) / Block,
            blockIndex =>
            {
                for (int y = 0; y < height; y += Block)
                for (int x = 0; x < width; x += Block)
                {
                    Vector3 center =
                        min + new Vector3(x + Block / 2f, y + Block / 2f, blockIndex * Block + Block / 2f) * cellSize;
                    // The farthest sample of a block is about 5.2 cells from this center, well
                    // below the limit of 12 cells. A far block therefore keeps one sign, which is
                    // all that is needed away from the surface.
                    float distance = shape(center);
                    // Use a safety margin, because the distances of stretched shapes are inaccurate.
                    bool isFar = MathF.Abs(distance) > cellSize * Block * 2f;
                    for (int k = blockIndex * Block; k < Math.Min(blockIndex * Block + Block, depth); k++)
                    for (int j = y; j < Math.Min(y + Block, height); j++)
                    for (int i = x; i < Math.Min(x + Block, width); i++)
                        distances[(k * height + j) * width + i] = isFar ? distance : shape(min + new Vector3(i, j, k) * cellSize);
                }
            }
        );
    }

    /// <summary>
    /// Creates a vertex in each cell that the surface intersects. The four cells around each edge that crosses the surface form
    /// a quad.
    /// </summary>
    void CreateSurface()
    {
        // The outermost samples are left out, so that all four cells around an edge exist. A shape
        // that reaches the border of the box stays open there.
        for (int z = 1; z < depth - 1; z++)
        for (int y = 1; y < height - 1; y++)
        for (int x = 1; x < width - 1; x++)
        {
            bool isInside = GetDistance(x, y, z) < 0f;
            // The cells are listed in a ring around the edge, in the order that turns the quad
            // toward the positive axis.
            if (isInside != GetDistance(x + 1, y, z) < 0f)
                AddQuad(isInside, (x, y - 1, z - 1), (x, y, z - 1), (x, y, z), (x, y - 1, z));
            if (isInside != GetDistance(x, y + 1, z) < 0f)
                AddQuad(isInside, (x - 1, y, z - 1), (x - 1, y, z), (x, y, z), (x, y, z - 1));
            if (isInside != GetDistance(x, y, z + 1) < 0f)
                AddQuad(isInside, (x - 1, y - 1, z), (x, y - 1, z), (x, y, z), (x - 1, y, z));
        }
    }

    void AddQuad(bool isInside, (int, int, int) a, (int, int, int) b, (int, int, int) c, (int, int, int) d)
    {
        int i = GetVertex(a),
            j = GetVertex(b),
            k = GetVertex(c),
            l = GetVertex(d);
        // The order is reversed if the inside is on the positive side, so the cross product of a
        // triangle's edges points outward in both cases.
        triangles.AddRange(isInside ? [i, j, k, i, k, l] : [i, k, j, i, l, k]);
    }

    int GetVertex((int x, int y, int z) cell)
    {
        if (verticesByCell.TryGetValue(cell, out int existing))
            return existing;
        Vector3 sum = default;
        int crossings = 0;
        for (int corner = 0; corner < 8; corner++)
        for (int axis = 0; axis < 3; axis++)
        {
            // Bits 0, 1 and 2 of a corner are its x, y and z. Setting a bit gives the other end of
            // an edge, and skipping set bits visits each of the 12 edges once: corner 1 with axis
            // 1 leads to corner 3.
            int next = corner | 1 << axis;
            if (next == corner)
                continue;
            float a = GetCornerDistance(cell, corner);
            float b = GetCornerDistance(cell, next);
            if (a < 0f == b < 0f)
                continue;
            Vector3 start = new(corner & 1, corner >> 1 & 1, corner >> 2);
            Vector3 end = new(next & 1, next >> 1 & 1, next >> 2);
            // The crossing is interpolated: distances of -0.002 and 0.006 give 0.25. The signs
            // differ here, so a - b is not zero.
            sum += Vector3.Lerp(start, end, a / (a - b));
            crossings++;
        }
        // Cells are requested only around a crossed edge, so crossings is at least 1.
        Vector3 point = min + (new Vector3(cell.x, cell.y, cell.z) + sum / crossings) * cellSize;
        // Move the vertex onto the surface.
        for (int i = 0; i < 3; i++)
            point -= shape.GetNormal(point) * Math.Clamp(shape(point), -cellSize * 0.5f, cellSize * 0.5f);
        positions.Add(point);
        return verticesByCell[cell] = positions.Count - 1;
    }

    float GetCornerDistance((int x, int y, int z) cell, int corner) =>
        GetDistance(cell.x + (corner & 1), cell.y + (corner >> 1 & 1), cell.z + (corner >> 2));
}
