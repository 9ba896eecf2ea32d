namespace Baking;

/// <summary>
/// Divides walkable areas with holes into convex polygons of up to six vertices. No vertex lies in the middle of another
/// polygon's edge.
/// </summary>
static class PolygonDivider
{
    const int MaxVertices = 6;

    public static List<GridPoint[]> Divide(List<GridPoint[]> outlines)
    {
        List<GridPoint[]> areas = [.. outlines.Where(outline => GetDoubleArea(outline) < 0)];
        List<GridPoint[]> holes = [.. outlines.Where(outline => GetDoubleArea(outline) > 0)];
        var polygons = new List<GridPoint[]>();
        foreach (GridPoint[] area in areas)
        {
            // A hole belongs to the smallest outline that contains it.
            GridPoint[][] areaHoles =
            [
                .. holes.Where(hole => areas.Where(g => Contains(g, hole)).MinBy(g => -GetDoubleArea(g)) == area),
            ];
            polygons.AddRange(Merge(Triangulate(ConnectHoles(area, areaHoles))));
        }
        return polygons;
    }

    static long GetDoubleArea(GridPoint[] outline)
    {
        long sum = 0;
        for (int i = 0; i < outline.Length; i++)
            sum += GridPoint.GetDoubleArea(default, outline[i], outline[(i + 1) % outline.Length]);
        return sum;
    }

    static bool Contains(GridPoint[] area, GridPoint[] hole) => hole.Any(p => !area.Contains(p) && Contains(area, p));

    static bool Contains(GridPoint[] outline, GridPoint p)
    {
        bool isInside = false;
        for (int i = 0, k = outline.Length - 1; i < outline.Length; k = i++)
            if (
                outline[i].Z > p.Z != outline[k].Z > p.Z
                && p.X
                    < (double)(outline[k].X - outline[i].X) * (p.Z - outline[i].Z) / (outline[k].Z - outline[i].Z) + outline[i].X
            )
                isInside = !isInside;
        return isInside;
    }

    /// <summary>Joins an outline and its holes into a single outline, which leads to each hole and back.</summary>
    static List<GridPoint> ConnectHoles(GridPoint[] area, GridPoint[][] holes)
    {
        List<GridPoint> outline = [.. area];
        List<GridPoint[]> remaining = [.. holes.OrderByDescending(hole => hole.Max(p => p.X))];
        while (remaining.Count > 0)
        {
            var (hole, holeIndex, outlineIndex) = FindBridge(outline, remaining);
            remaining.Remove(hole);
            // Go to the hole, around it, and back along the same line.
            outline.InsertRange(outlineIndex + 1, [.. hole[holeIndex..], .. hole[..(holeIndex + 1)], outline[outlineIndex]]);
        }
        return outline;
    }

    static (GridPoint[] Hole, int From, int To) FindBridge(List<GridPoint> outline, List<GridPoint[]> holes)
    {
        foreach (GridPoint[] hole in holes)
        {
            var candidates = new PriorityQueue<(int From, int To), long>();
            for (int holeIndex = 0; holeIndex < hole.Length; holeIndex++)
            for (int outlineIndex = 0; outlineIndex < outline.Count; outlineIndex++)
            {
                long x = hole[holeIndex].X - outline[outlineIndex].X,
                    z = hole[holeIndex].Z - outline[outlineIndex].Z;
                candidates.Enqueue((holeIndex, outlineIndex), x * x + z * z);
            }
            while (candidates.TryDequeue(out var candidate, out _))
                if (IsUnobstructed(hole[candidate.From], candidate.To, outline, holes))
                    return (hole, candidate.From, candidate.To);
        }
        throw new InvalidOperationException("A hole in the walkable area cannot be connected to its outline.");
    }

    static bool IsUnobstructed(GridPoint start, int index, List<GridPoint> outline, List<GridPoint[]> holes)
    {
        GridPoint end = outline[index];
        // The outline may pass this corner several times. The line must lie between the neighbors of this occurrence.
        GridPoint previous = outline[(index + outline.Count - 1) % outline.Count],
            next = outline[(index + 1) % outline.Count];
        if (start != end && !PointsInside(previous, end, next, start))
            return false;
        foreach (IReadOnlyList<GridPoint> line in holes.Append<IReadOnlyList<GridPoint>>(outline))
            for (int i = 0; i < line.Count; i++)
                if (OutlineFinder.Intersect(start, end, line[i], line[(i + 1) % line.Count]))
                    return false;
        return true;
    }

    /// <summary>
    /// Determines whether the line from the current corner of an outline to a target starts in the walkable area.
    /// </summary>
    static bool PointsInside(GridPoint previous, GridPoint current, GridPoint next, GridPoint target) =>
        GridPoint.GetDoubleArea(previous, current, next) < 0
            ? GridPoint.GetDoubleArea(previous, current, target) < 0 && GridPoint.GetDoubleArea(current, next, target) < 0
            : GridPoint.GetDoubleArea(previous, current, target) < 0 || GridPoint.GetDoubleArea(current, next, target) < 0;

    /// <summary>Triangulates a polygon by ear clipping. The ear with the shortest cut is removed first.</summary>
    static List<GridPoint[]> Triangulate(List<GridPoint> outline)
    {
        var triangles = new List<GridPoint[]>();
        while (outline.Count > 2)
        {
            var (best, minLength) = (-1, long.MaxValue);
            for (int i = 0; i < outline.Count; i++)
            {
                GridPoint a = outline[(i + outline.Count - 1) % outline.Count],
                    b = outline[i],
                    c = outline[(i + 1) % outline.Count];
                long x = a.X - c.X,
                    z = a.Z - c.Z,
                    length = x * x + z * z;
                if (length < minLength && IsEar(a, b, c, outline))
                    (best, minLength) = (i, length);
            }
            if (best < 0)
                break;
            GridPoint previous = outline[(best + outline.Count - 1) % outline.Count],
                next = outline[(best + 1) % outline.Count];
            if (GridPoint.GetDoubleArea(previous, outline[best], next) != 0)
                triangles.Add([previous, outline[best], next]);
            outline.RemoveAt(best);
        }
        return triangles;
    }

    static bool IsEar(GridPoint a, GridPoint b, GridPoint c, List<GridPoint> outline)
    {
        long area = GridPoint.GetDoubleArea(a, b, c);
        // An edge that leads to a corner and back encloses no area.
        if (area >= 0)
            return area == 0 && a == c;
        foreach (GridPoint p in outline)
            if (
                p != a
                && p != b
                && p != c
                && GridPoint.GetDoubleArea(a, b, p) <= 0
                && GridPoint.GetDoubleArea(b, c, p) <= 0
                && GridPoint.GetDoubleArea(c, a, p) <= 0
            )
                return false;
        return true;
    }

    /// <summary>
    /// Merges polygons across their longest common edges as long as the results are convex and have at most six vertices.
    /// </summary>
    static List<GridPoint[]> Merge(List<GridPoint[]> polygons)
    {
        while (true)
        {
            long maxLength = 0;
            (int First, int Second, GridPoint[]? Merged) best = default;
            for (int i = 0; i < polygons.Count; i++)
            for (int k = 0; k < i; k++)
                if (TryMerge(polygons[i], polygons[k], out long length) is { } merged && length > maxLength)
                    (maxLength, best) = (length, (i, k, merged));
            if (best.Merged is null)
                return polygons;
            polygons[best.Second] = best.Merged;
            polygons.RemoveAt(best.First);
        }
    }

    static GridPoint[]? TryMerge(GridPoint[] a, GridPoint[] b, out long length)
    {
        length = 0;
        if (a.Length + b.Length - 2 > MaxVertices)
            return null;
        for (int i = 0; i < a.Length; i++)
        {
            GridPoint start = a[i],
                end = a[(i + 1) % a.Length];
            int k = Array.IndexOf(b, end);
            if (k < 0 || b[(k + 1) % b.Length] != start)
                continue;
            // Start at the end of the common edge: first the vertices of the first polygon, then those of the second.
            GridPoint[] merged =
            [
                .. Enumerable.Range(1, a.Length - 1).Select(n => a[(i + n) % a.Length]),
                .. Enumerable.Range(1, b.Length - 1).Select(n => b[(k + n) % b.Length]),
            ];
            long x = start.X - end.X,
                z = start.Z - end.Z;
            length = x * x + z * z;
            return IsConvex(merged) ? merged : null;
        }
        return null;
    }

    static bool IsConvex(GridPoint[] polygon)
    {
        for (int i = 0; i < polygon.Length; i++)
            if (GridPoint.GetDoubleArea(polygon[i], polygon[(i + 1) % polygon.Length], polygon[(i + 2) % polygon.Length]) > 0)
                return false;
        return true;
    }
}
