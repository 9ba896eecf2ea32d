using Engine;

namespace Modules.NavMesh.Surfaces;

partial class Surface
{
    readonly Queue<Polygon> reached = [];
    readonly HashSet<Polygon> seen = [];

    /// <summary>
    /// Moves a position straight toward a nearby target, as far as the ground allows, and along the edges where the ground ends.
    /// Heights are ignored, so that an object on a bridge stays on it.
    /// </summary>
    /// <returns>
    /// The new position and the polygon that contains it. The height is that of the target, or that of the edge.
    /// </returns>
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
                // The first edge to test is the last one of the polygon.
                int edge = (i + count - 1) % count;
                Vector3 a = polygon.Corners[edge],
                    b = polygon.Corners[i];
                foreach (Link link in polygon.Links)
                {
                    bool isNear = link.Edge == edge && Flat.SquareDistance(middle, a, b, out _) <= radius * radius;
                    if (isNear && filter.Passes(link.To) && seen.Add(link.To))
                        reached.Enqueue(link.To);
                }
                // Test all edges, not only walls: because of rounding errors, a position on the line between two polygons can be
                // outside both.
                float distance = Flat.SquareDistance(to, a, b, out float share);
                if (distance < least)
                    (best, place, least) = (polygon, a + (b - a) * share, distance);
            }
        }
        return (best, place);
    }
}
