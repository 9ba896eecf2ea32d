using Engine;

namespace Modules.NavMesh.Surfaces;

partial class Surface
{
    readonly Queue<Polygon> reached = [];
    readonly HashSet<Polygon> seen = [];

    /// <summary>
    /// Goes straight to a place near by as far as the ground allows, along its edges where it ends. Heights do not count, so a
    /// way that leads over a bridge stays on it.
    /// </summary>
    /// <returns>The place, at the height that it was given or that of the edge, and the polygon that it is on.</returns>
    public (Polygon Polygon, Vector3 Place) MoveAlong(Polygon start, Vector3 from, Vector3 to, QueryFilter filter)
    {
        Vector3 middle = from + (to - from) * 0.5f;
        float radius = Vector3.Distance(from, to) / 2f + 0.001f;
        var (best, place, least) = (start, from, float.MaxValue);
        reached.Clear();
        seen.Clear();
        reached.Enqueue(start);
        seen.Add(start);
        while (reached.TryDequeue(out Polygon? polygon))
        {
            if (Flat.Contains(polygon.Corners, to))
                return (polygon, to);
            int count = polygon.Corners.Length;
            for (int i = 0; i < count; i++)
            {
                // From the last edge on.
                int edge = (i + count - 1) % count;
                Vector3 a = polygon.Corners[edge],
                    b = polygon.Corners[i];
                foreach (Link link in polygon.Links)
                {
                    bool isNear = link.Edge == edge && Flat.SquareDistance(middle, a, b, out _) <= radius * radius;
                    if (isNear && filter.Passes(link.To) && seen.Add(link.To))
                        reached.Enqueue(link.To);
                }
                // Not only of walls: a place on the line between two polygons can lie in neither, by a rounding.
                float distance = Flat.SquareDistance(to, a, b, out float share);
                if (distance < least)
                    (best, place, least) = (polygon, a + (b - a) * share, distance);
            }
        }
        return (best, place);
    }
}
