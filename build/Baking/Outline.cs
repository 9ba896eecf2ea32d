namespace Baking;

/// <summary>A corner of grid cells, as an index relative to the tile.</summary>
readonly record struct Corner(int X, int Z)
{
    /// <summary>
    /// Returns twice the signed area of a triangle. It is negative if the vertices are clockwise when seen from above.
    /// </summary>
    public static long Area(Corner a, Corner b, Corner c) => (long)(b.X - a.X) * (c.Z - a.Z) - (long)(c.X - a.X) * (b.Z - a.Z);
}

/// <summary>
/// Finds the outlines of the walkable cells of a tile. They are clockwise around walkable areas and counterclockwise around
/// holes.
/// </summary>
static class Outline
{
    /// <summary>
    /// The maximum distances between a simplified outline and the cells, in cells. The next value is tried if simplified
    /// outlines intersect.
    /// </summary>
    static readonly float[] tolerances = [1.1f, 0.75f, 0f];

    public static List<Corner[]> Find(int size, Func<int, int, bool> isOpen)
    {
        List<List<Corner>> loops = Trace(size, isOpen);
        foreach (float tolerance in tolerances)
        {
            List<Corner[]> lines = [.. loops.Select(loop => Simplify(loop, size, tolerance)).Where(line => line.Length > 2)];
            if (tolerance == 0f || !Cross(lines))
                return lines;
        }
        return [];
    }

    static List<List<Corner>> Trace(int size, Func<int, int, bool> isOpen)
    {
        var edges = new Dictionary<Corner, List<Corner>>();
        for (int z = 0; z < size; z++)
        for (int x = 0; x < size; x++)
        {
            if (!isOpen(x, z))
                continue;
            // The walkable cell is on the right side of each edge.
            if (!Open(x - 1, z))
                Add(new(x, z), new(x, z + 1));
            if (!Open(x, z + 1))
                Add(new(x, z + 1), new(x + 1, z + 1));
            if (!Open(x + 1, z))
                Add(new(x + 1, z + 1), new(x + 1, z));
            if (!Open(x, z - 1))
                Add(new(x + 1, z), new(x, z));
        }
        var loops = new List<List<Corner>>();
        while (edges.Count > 0)
        {
            // If possible, start at a corner where no two cells touch diagonally.
            Corner start = edges.MinBy(edge => edge.Value.Count).Key,
                before = default,
                at = start;
            var loop = new List<Corner>();
            do
            {
                List<Corner> ways = edges[at];
                // Where two cells touch diagonally, continue along the same cell.
                Corner next = ways.Count == 1 || loop.Count == 0 ? ways[0] : ways.MinBy(way => Corner.Area(before, at, way));
                ways.Remove(next);
                if (ways.Count == 0)
                    edges.Remove(at);
                loop.Add(at);
                (before, at) = (at, next);
            } while (at != start);
            loops.Add(loop);
        }
        return loops;

        bool Open(int x, int z) => (uint)x < (uint)size && (uint)z < (uint)size && isOpen(x, z);
        void Add(Corner from, Corner to)
        {
            if (!edges.TryGetValue(from, out var ways))
                edges[from] = ways = [];
            ways.Add(to);
        }
    }

    /// <summary>
    /// Removes corners that hardly change the outline. Corners where the outline meets the border of the tile are kept.
    /// </summary>
    static Corner[] Simplify(List<Corner> loop, int size, float tolerance)
    {
        int count = loop.Count;
        var kept = new List<int>();
        for (int i = 0; i < count; i++)
            if (SideOf(loop[(i + count - 1) % count], loop[i], size) != SideOf(loop[i], loop[(i + 1) % count], size))
                kept.Add(i);
        if (kept.Count == 0)
        {
            kept.Add(0);
            kept.Add(Enumerable.Range(0, count).MaxBy(i => Distance(loop[i], loop[0])));
        }
        var line = new List<Corner>();
        for (int i = 0; i < kept.Count; i++)
            Reduce(kept[i], i + 1 < kept.Count ? kept[i + 1] : kept[0] + count);
        return [.. line];

        void Reduce(int from, int to)
        {
            Corner a = loop[from % count],
                b = loop[to % count];
            var (farthest, distance) = (-1, (double)tolerance);
            for (int i = from + 1; i < to; i++)
            {
                Corner p = loop[i % count];
                double own = a == b ? Math.Sqrt(Distance(p, a)) : Math.Abs(Corner.Area(a, b, p)) / Math.Sqrt(Distance(a, b));
                if (own > distance)
                    (farthest, distance) = (i, own);
            }
            if (farthest < 0)
            {
                line.Add(a);
                return;
            }
            Reduce(from, farthest);
            Reduce(farthest, to);
        }
    }

    /// <summary>
    /// Returns the side of the tile on which an edge lies, in the numbering of navigation meshes, or -1 if it lies on none.
    /// </summary>
    public static int SideOf(Corner a, Corner b, int size) =>
        a.X == size && b.X == size ? 0
        : a.Z == size && b.Z == size ? 2
        : a.X == 0 && b.X == 0 ? 4
        : a.Z == 0 && b.Z == 0 ? 6
        : -1;

    static long Distance(Corner a, Corner b) => (long)(a.X - b.X) * (a.X - b.X) + (long)(a.Z - b.Z) * (a.Z - b.Z);

    /// <summary>Determines whether any two edges intersect elsewhere than at the corners that connect them.</summary>
    static bool Cross(List<Corner[]> lines)
    {
        (Corner A, Corner B)[] edges = [.. lines.SelectMany(line => line.Select((a, i) => (a, line[(i + 1) % line.Length])))];
        for (int i = 0; i < edges.Length; i++)
        for (int k = 0; k < i; k++)
            if (Meet(edges[i].A, edges[i].B, edges[k].A, edges[k].B))
                return true;
        return edges.GroupBy(edge => edge.A).Any(same => same.Count() > 1);
    }

    /// <summary>Determines whether two edges intersect or overlap. A common end does not count.</summary>
    public static bool Meet(Corner a, Corner b, Corner c, Corner d)
    {
        int Side(Corner from, Corner to, Corner p) => Math.Sign(Corner.Area(from, to, p));
        int ac = Side(a, b, c),
            ad = Side(a, b, d),
            ca = Side(c, d, a),
            cb = Side(c, d, b);
        if (ac * ad < 0 && ca * cb < 0)
            return true;
        return ac == 0 && Inside(a, b, c)
            || ad == 0 && Inside(a, b, d)
            || ca == 0 && Inside(c, d, a)
            || cb == 0 && Inside(c, d, b);
    }

    /// <summary>
    /// Determines whether a point lies between the ends of an edge. The point must be on the line through the ends.
    /// </summary>
    static bool Inside(Corner a, Corner b, Corner p) =>
        p != a
        && p != b
        && Math.Min(a.X, b.X) <= p.X
        && p.X <= Math.Max(a.X, b.X)
        && Math.Min(a.Z, b.Z) <= p.Z
        && p.Z <= Math.Max(a.Z, b.Z);
}
