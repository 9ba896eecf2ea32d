namespace Baking;

/// <summary>
/// Divides walkable areas with holes into convex polygons of up to six vertices. No vertex lies in the middle of another
/// polygon's edge.
/// </summary>
static class Pieces
{
    const int MostCorners = 6;

    public static List<Corner[]> Of(List<Corner[]> lines)
    {
        List<Corner[]> grounds = [.. lines.Where(line => Area(line) < 0)];
        List<Corner[]> holes = [.. lines.Where(line => Area(line) > 0)];
        var pieces = new List<Corner[]>();
        foreach (Corner[] ground in grounds)
        {
            // A hole belongs to the smallest outline that contains it.
            Corner[][] own = [.. holes.Where(hole => grounds.Where(g => Contains(g, hole)).MinBy(g => -Area(g)) == ground)];
            pieces.AddRange(Merge(Triangulate(Join(ground, own))));
        }
        return pieces;
    }

    static long Area(Corner[] line)
    {
        long sum = 0;
        for (int i = 0; i < line.Length; i++)
            sum += Corner.Area(default, line[i], line[(i + 1) % line.Length]);
        return sum;
    }

    static bool Contains(Corner[] ground, Corner[] hole) => hole.Any(p => !ground.Contains(p) && Contains(ground, p));

    static bool Contains(Corner[] line, Corner p)
    {
        bool inside = false;
        for (int i = 0, k = line.Length - 1; i < line.Length; k = i++)
            if (
                line[i].Z > p.Z != line[k].Z > p.Z
                && p.X < (double)(line[k].X - line[i].X) * (p.Z - line[i].Z) / (line[k].Z - line[i].Z) + line[i].X
            )
                inside = !inside;
        return inside;
    }

    /// <summary>Joins an outline and its holes into a single outline, which leads to each hole and back.</summary>
    static List<Corner> Join(Corner[] ground, Corner[][] holes)
    {
        List<Corner> joined = [.. ground];
        List<Corner[]> left = [.. holes.OrderByDescending(hole => hole.Max(p => p.X))];
        while (left.Count > 0)
        {
            var (hole, from, to) = FindBridge(joined, left);
            left.Remove(hole);
            // Go to the hole, around it, and back along the same line.
            joined.InsertRange(to + 1, [.. hole[from..], .. hole[..(from + 1)], joined[to]]);
        }
        return joined;
    }

    static (Corner[] Hole, int From, int To) FindBridge(List<Corner> joined, List<Corner[]> holes)
    {
        foreach (Corner[] hole in holes)
        {
            var ways = new PriorityQueue<(int From, int To), long>();
            for (int from = 0; from < hole.Length; from++)
            for (int to = 0; to < joined.Count; to++)
            {
                long x = hole[from].X - joined[to].X,
                    z = hole[from].Z - joined[to].Z;
                ways.Enqueue((from, to), x * x + z * z);
            }
            while (ways.TryDequeue(out var way, out _))
                if (IsFree(hole[way.From], way.To, joined, holes))
                    return (hole, way.From, way.To);
        }
        throw new InvalidOperationException("A hole in the walkable area cannot be connected to its outline.");
    }

    static bool IsFree(Corner from, int place, List<Corner> joined, List<Corner[]> holes)
    {
        Corner to = joined[place];
        // The outline may pass this corner several times. The line must lie between the neighbors of this occurrence.
        Corner before = joined[(place + joined.Count - 1) % joined.Count],
            after = joined[(place + 1) % joined.Count];
        if (from != to && !IsWithin(before, to, after, from))
            return false;
        foreach (IReadOnlyList<Corner> line in holes.Append<IReadOnlyList<Corner>>(joined))
            for (int i = 0; i < line.Count; i++)
                if (Outline.Meet(from, to, line[i], line[(i + 1) % line.Count]))
                    return false;
        return true;
    }

    /// <summary>Determines whether a direction at a corner of an outline points into the walkable area.</summary>
    static bool IsWithin(Corner before, Corner at, Corner after, Corner towards) =>
        Corner.Area(before, at, after) < 0
            ? Corner.Area(before, at, towards) < 0 && Corner.Area(at, after, towards) < 0
            : Corner.Area(before, at, towards) < 0 || Corner.Area(at, after, towards) < 0;

    /// <summary>Triangulates a polygon by ear clipping. The ear with the shortest cut is removed first.</summary>
    static List<Corner[]> Triangulate(List<Corner> line)
    {
        var triangles = new List<Corner[]>();
        while (line.Count > 2)
        {
            var (best, shortest) = (-1, long.MaxValue);
            for (int i = 0; i < line.Count; i++)
            {
                Corner a = line[(i + line.Count - 1) % line.Count],
                    b = line[i],
                    c = line[(i + 1) % line.Count];
                long x = a.X - c.X,
                    z = a.Z - c.Z,
                    length = x * x + z * z;
                if (length < shortest && IsEar(a, b, c, line))
                    (best, shortest) = (i, length);
            }
            if (best < 0)
                break;
            Corner before = line[(best + line.Count - 1) % line.Count],
                after = line[(best + 1) % line.Count];
            if (Corner.Area(before, line[best], after) != 0)
                triangles.Add([before, line[best], after]);
            line.RemoveAt(best);
        }
        return triangles;
    }

    static bool IsEar(Corner a, Corner b, Corner c, List<Corner> line)
    {
        long area = Corner.Area(a, b, c);
        // An edge that leads to a corner and back encloses no area.
        if (area >= 0)
            return area == 0 && a == c;
        foreach (Corner p in line)
            if (p != a && p != b && p != c && Corner.Area(a, b, p) <= 0 && Corner.Area(b, c, p) <= 0 && Corner.Area(c, a, p) <= 0)
                return false;
        return true;
    }

    /// <summary>Merges polygons across their longest common edges as long as the results are convex.</summary>
    static List<Corner[]> Merge(List<Corner[]> pieces)
    {
        while (true)
        {
            long longest = 0;
            (int First, int Second, Corner[]? Merged) best = default;
            for (int i = 0; i < pieces.Count; i++)
            for (int k = 0; k < i; k++)
                if (TryMerge(pieces[i], pieces[k], out long length) is { } merged && length > longest)
                    (longest, best) = (length, (i, k, merged));
            if (best.Merged is null)
                return pieces;
            pieces[best.Second] = best.Merged;
            pieces.RemoveAt(best.First);
        }
    }

    static Corner[]? TryMerge(Corner[] a, Corner[] b, out long length)
    {
        length = 0;
        if (a.Length + b.Length - 2 > MostCorners)
            return null;
        for (int i = 0; i < a.Length; i++)
        {
            Corner from = a[i],
                to = a[(i + 1) % a.Length];
            int k = Array.IndexOf(b, to);
            if (k < 0 || b[(k + 1) % b.Length] != from)
                continue;
            // Start at the end of the common edge: first the vertices of the first polygon, then those of the second.
            Corner[] merged =
            [
                .. Enumerable.Range(1, a.Length - 1).Select(n => a[(i + n) % a.Length]),
                .. Enumerable.Range(1, b.Length - 1).Select(n => b[(k + n) % b.Length]),
            ];
            long x = from.X - to.X,
                z = from.Z - to.Z;
            length = x * x + z * z;
            return IsConvex(merged) ? merged : null;
        }
        return null;
    }

    static bool IsConvex(Corner[] piece)
    {
        for (int i = 0; i < piece.Length; i++)
            if (Corner.Area(piece[i], piece[(i + 1) % piece.Length], piece[(i + 2) % piece.Length]) > 0)
                return false;
        return true;
    }
}
