namespace Baking;

/// <summary>
/// A corner of the grid cells in a tile. The coordinates are numbers of cells from the corner of the tile with the lowest x and
/// z.
/// </summary>
readonly record struct GridPoint(int X, int Z)
{
    /// <summary>
    /// Returns twice the signed area of a triangle. It is negative if the vertices are clockwise when seen from above.
    /// </summary>
    public static long GetDoubleArea(GridPoint a, GridPoint b, GridPoint c) =>
        (long)(b.X - a.X) * (c.Z - a.Z) - (long)(c.X - a.X) * (b.Z - a.Z);
}

/// <summary>
/// Finds the outlines of the walkable cells of a tile. They are clockwise around walkable areas and counterclockwise around
/// holes.
/// </summary>
static class OutlineFinder
{
    /// <summary>
    /// The maximum distances between a simplified outline and the cells, as numbers of cells. If the simplified outlines
    /// intersect, the next smaller distance is used.
    /// </summary>
    static readonly float[] tolerances = [1.1f, 0.75f, 0f];

    public static List<GridPoint[]> Find(int size, Func<int, int, bool> isWalkable)
    {
        List<List<GridPoint>> loops = Trace(size, isWalkable);
        foreach (float tolerance in tolerances)
        {
            List<GridPoint[]> outlines =
            [
                .. loops.Select(loop => Simplify(loop, size, tolerance)).Where(outline => outline.Length > 2),
            ];
            if (tolerance == 0f || !HaveIntersections(outlines))
                return outlines;
        }
        return [];
    }

    static List<List<GridPoint>> Trace(int size, Func<int, int, bool> isWalkable)
    {
        var edges = new Dictionary<GridPoint, List<GridPoint>>();
        for (int z = 0; z < size; z++)
        for (int x = 0; x < size; x++)
        {
            if (!isWalkable(x, z))
                continue;
            // The walkable cell is on the right side of each edge.
            if (!IsWalkable(x - 1, z))
                AddEdge(new(x, z), new(x, z + 1));
            if (!IsWalkable(x, z + 1))
                AddEdge(new(x, z + 1), new(x + 1, z + 1));
            if (!IsWalkable(x + 1, z))
                AddEdge(new(x + 1, z + 1), new(x + 1, z));
            if (!IsWalkable(x, z - 1))
                AddEdge(new(x + 1, z), new(x, z));
        }
        var loops = new List<List<GridPoint>>();
        while (edges.Count > 0)
        {
            // If possible, start at a corner where no two cells touch diagonally.
            GridPoint start = edges.MinBy(edge => edge.Value.Count).Key,
                previous = default,
                current = start;
            var loop = new List<GridPoint>();
            do
            {
                List<GridPoint> targets = edges[current];
                // Where two cells touch diagonally, continue along the same cell.
                GridPoint next =
                    targets.Count == 1 || loop.Count == 0
                        ? targets[0]
                        : targets.MinBy(target => GridPoint.GetDoubleArea(previous, current, target));
                targets.Remove(next);
                if (targets.Count == 0)
                    edges.Remove(current);
                loop.Add(current);
                (previous, current) = (current, next);
            } while (current != start);
            loops.Add(loop);
        }
        return loops;

        bool IsWalkable(int x, int z) => (uint)x < (uint)size && (uint)z < (uint)size && isWalkable(x, z);
        void AddEdge(GridPoint start, GridPoint end)
        {
            if (!edges.TryGetValue(start, out var targets))
                edges[start] = targets = [];
            targets.Add(end);
        }
    }

    /// <summary>
    /// Removes corners that hardly change the outline. Corners where the outline meets the border of the tile are kept.
    /// </summary>
    static GridPoint[] Simplify(List<GridPoint> loop, int size, float tolerance)
    {
        int count = loop.Count;
        var keptIndices = new List<int>();
        for (int i = 0; i < count; i++)
            if (GetTileSide(loop[(i + count - 1) % count], loop[i], size) != GetTileSide(loop[i], loop[(i + 1) % count], size))
                keptIndices.Add(i);
        if (keptIndices.Count == 0)
        {
            keptIndices.Add(0);
            keptIndices.Add(Enumerable.Range(0, count).MaxBy(i => GetSquaredDistance(loop[i], loop[0])));
        }
        var outline = new List<GridPoint>();
        for (int i = 0; i < keptIndices.Count; i++)
            AddKeptPoints(keptIndices[i], i + 1 < keptIndices.Count ? keptIndices[i + 1] : keptIndices[0] + count);
        return [.. outline];

        void AddKeptPoints(int first, int last)
        {
            GridPoint a = loop[first % count],
                b = loop[last % count];
            var (farthest, distance) = (-1, (double)tolerance);
            for (int i = first + 1; i < last; i++)
            {
                GridPoint p = loop[i % count];
                double pointDistance =
                    a == b
                        ? Math.Sqrt(GetSquaredDistance(p, a))
                        : Math.Abs(GridPoint.GetDoubleArea(a, b, p)) / Math.Sqrt(GetSquaredDistance(a, b));
                if (pointDistance > distance)
                    (farthest, distance) = (i, pointDistance);
            }
            if (farthest < 0)
            {
                outline.Add(a);
                return;
            }
            AddKeptPoints(first, farthest);
            AddKeptPoints(farthest, last);
        }
    }

    /// <summary>
    /// Returns the side of the tile on which an edge lies, in the numbering of navigation meshes, or -1 if it lies on none.
    /// </summary>
    public static int GetTileSide(GridPoint a, GridPoint b, int size) =>
        a.X == size && b.X == size ? 0
        : a.Z == size && b.Z == size ? 2
        : a.X == 0 && b.X == 0 ? 4
        : a.Z == 0 && b.Z == 0 ? 6
        : -1;

    static long GetSquaredDistance(GridPoint a, GridPoint b) => (long)(a.X - b.X) * (a.X - b.X) + (long)(a.Z - b.Z) * (a.Z - b.Z);

    /// <summary>Determines whether any two edges intersect, or whether any corner occurs more than once.</summary>
    static bool HaveIntersections(List<GridPoint[]> outlines)
    {
        (GridPoint A, GridPoint B)[] edges =
        [
            .. outlines.SelectMany(outline => outline.Select((a, i) => (a, outline[(i + 1) % outline.Length]))),
        ];
        for (int i = 0; i < edges.Length; i++)
        for (int k = 0; k < i; k++)
            if (Intersect(edges[i].A, edges[i].B, edges[k].A, edges[k].B))
                return true;
        return edges.GroupBy(edge => edge.A).Any(group => group.Count() > 1);
    }

    /// <summary>Determines whether two edges intersect or overlap. A common end does not count.</summary>
    public static bool Intersect(GridPoint a, GridPoint b, GridPoint c, GridPoint d)
    {
        int GetSide(GridPoint start, GridPoint end, GridPoint p) => Math.Sign(GridPoint.GetDoubleArea(start, end, p));
        int ac = GetSide(a, b, c),
            ad = GetSide(a, b, d),
            ca = GetSide(c, d, a),
            cb = GetSide(c, d, b);
        if (ac * ad < 0 && ca * cb < 0)
            return true;
        return ac == 0 && IsBetween(a, b, c)
            || ad == 0 && IsBetween(a, b, d)
            || ca == 0 && IsBetween(c, d, a)
            || cb == 0 && IsBetween(c, d, b);
    }

    /// <summary>
    /// Determines whether a point lies between the ends of an edge. The point must be on the line through the ends.
    /// </summary>
    static bool IsBetween(GridPoint a, GridPoint b, GridPoint p) =>
        p != a
        && p != b
        && Math.Min(a.X, b.X) <= p.X
        && p.X <= Math.Max(a.X, b.X)
        && Math.Min(a.Z, b.Z) <= p.Z
        && p.Z <= Math.Max(a.Z, b.Z);
}
