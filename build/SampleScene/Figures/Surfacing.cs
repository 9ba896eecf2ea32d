/*
 * Samples the form at the points of a grid, then places one vertex in each cell that a quad needs
 * and joins the vertices of neighboring cells. The constructor does all the work: Measure must
 * fill the distances before Connect reads their signs. Corner remembers the vertex of each cell,
 * so that adjacent quads share it.
 */
using Engine;

namespace SampleScene.Figures;

/// <summary>Converts a <see cref="Form"/> to vertices and triangles on a regular grid, with the surface nets method.</summary>
sealed class Surfacing
{
    readonly List<Vector3> places = [];
    readonly List<int> triangles = [];
    readonly Dictionary<(int, int, int), int> corners = [];
    readonly Form form;
    readonly Vector3 min;
    readonly float cell;
    readonly int width;
    readonly int height;
    readonly int depth;
    readonly float[] distances;

    public Surfacing(Form form, Bounds box, float cell)
    {
        (this.form, this.cell, min) = (form, cell, box.min);
        (width, height, depth) = (Cells(box.size.x), Cells(box.size.y), Cells(box.size.z));
        distances = new float[width * height * depth];
        Measure();
        Connect();
    }

    /// <summary>
    /// Each read copies the list, so keep the result instead of reading it in a loop.
    /// </summary>
    public Vector3[] Places => [.. places];
    public int[] Triangles => [.. triangles];

    /// <summary>
    /// Counts grid points, not gaps: a length of 0.25 with cells of 0.1 needs 3 gaps and thus 4
    /// points.
    /// </summary>
    int Cells(float length) => (int)MathF.Ceiling(length / cell) + 1;

    float At(int x, int y, int z) => distances[(z * height + y) * width + x];

    /// <summary>Samples the distances. Far from the surface, one sample is used for an entire block.</summary>
    void Measure()
    {
        const int Block = 6;
        // Each slab writes only its own layers, so no lock is needed, but the form must tolerate
        // parallel calls.
        Parallel.For(
            0,
            (depth + Block - 1) / Block,
            slab =>
            {
                for (int y = 0; y < height; y += Block)
                for (int x = 0; x < width; x += Block)
                {
                    Vector3 middle = min + new Vector3(x + Block / 2f, y + Block / 2f, slab * Block + Block / 2f) * cell;
                    // The points of a block are at most 3 * √3, about 5.2 cells, from its middle,
                    // while the limit is 12 cells. The sign therefore holds for the entire block
                    // even if the form overstates the distance twofold.
                    float distance = form(middle);
                    // Use a safety margin, because the distances of stretched shapes are inaccurate.
                    bool isFar = MathF.Abs(distance) > cell * Block * 2f;
                    for (int k = slab * Block; k < Math.Min(slab * Block + Block, depth); k++)
                    for (int j = y; j < Math.Min(y + Block, height); j++)
                    for (int i = x; i < Math.Min(x + Block, width); i++)
                        distances[(k * height + j) * width + i] = isFar ? distance : form(min + new Vector3(i, j, k) * cell);
                }
            }
        );
    }

    /// <summary>
    /// Creates a vertex in each cell that the surface intersects. The four cells around each edge that crosses the surface form
    /// a quad.
    /// </summary>
    void Connect()
    {
        // The outermost layer is skipped, because the cells around an edge reach one point further
        // in both directions. The box therefore needs some room around the shape.
        for (int z = 1; z < depth - 1; z++)
        for (int y = 1; y < height - 1; y++)
        for (int x = 1; x < width - 1; x++)
        {
            bool inside = At(x, y, z) < 0f;
            if (inside != At(x + 1, y, z) < 0f)
                Square(inside, (x, y - 1, z - 1), (x, y, z - 1), (x, y, z), (x, y - 1, z));
            if (inside != At(x, y + 1, z) < 0f)
                Square(inside, (x - 1, y, z - 1), (x - 1, y, z), (x, y, z), (x, y, z - 1));
            if (inside != At(x, y, z + 1) < 0f)
                Square(inside, (x - 1, y - 1, z), (x, y - 1, z), (x, y, z), (x - 1, y, z));
        }
    }

    void Square(bool inside, (int, int, int) a, (int, int, int) b, (int, int, int) c, (int, int, int) d)
    {
        int i = Corner(a),
            j = Corner(b),
            k = Corner(c),
            l = Corner(d);
        // The order flips with the direction of the crossing, so that the cross product of the
        // sides points from inside to outside. Part.SidesOf relies on this.
        triangles.AddRange(inside ? [i, j, k, i, k, l] : [i, k, j, i, l, k]);
    }

    int Corner((int x, int y, int z) at)
    {
        if (corners.TryGetValue(at, out int known))
            return known;
        Vector3 sum = default;
        int crossings = 0;
        for (int corner = 0; corner < 8; corner++)
        for (int axis = 0; axis < 3; axis++)
        {
            // Setting a bit moves along one axis. If it is already set, the edge was or will be
            // visited from its other end, so each of the 12 edges counts once.
            int next = corner | 1 << axis;
            if (next == corner)
                continue;
            float a = CornerOf(at, corner);
            float b = CornerOf(at, next);
            if (a < 0f == b < 0f)
                continue;
            Vector3 start = new(corner & 1, corner >> 1 & 1, corner >> 2);
            Vector3 end = new(next & 1, next >> 1 & 1, next >> 2);
            // The signs differ, so the divisor is not zero. Distances of -1 and 3 put the crossing
            // at 0.25 of the edge.
            sum += Vector3.Lerp(start, end, a / (a - b));
            crossings++;
        }
        // There is at least one crossing, because Connect asks only for cells around an edge whose
        // ends differ, using the same test.
        Vector3 point = min + (new Vector3(at.x, at.y, at.z) + sum / crossings) * cell;
        // Move the vertex onto the surface.
        for (int i = 0; i < 3; i++)
            point -= form.Normal(point) * Math.Clamp(form(point), -cell * 0.5f, cell * 0.5f);
        places.Add(point);
        return corners[at] = places.Count - 1;
    }

    /// <summary>
    /// Bits 0, 1 and 2 of the corner are the steps in x, y and z: corner 6 is (0, 1, 1).
    /// </summary>
    float CornerOf((int x, int y, int z) at, int corner) =>
        At(at.x + (corner & 1), at.y + (corner >> 1 & 1), at.z + (corner >> 2));
}
