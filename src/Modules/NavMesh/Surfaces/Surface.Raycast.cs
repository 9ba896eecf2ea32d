using Engine;

namespace Modules.NavMesh.Surfaces;

partial class Surface
{
    /// <summary>Moves straight toward a target until the ground ends. Heights are ignored.</summary>
    /// <returns>Whether the ground ends before the target, and the position that was reached.</returns>
    public static (bool Hit, Vector3 Place) Raycast(Polygon start, Vector3 from, Vector3 to, QueryFilter filter)
    {
        Polygon polygon = start;
        Vector3 way = to - from;
        float reached = 0f;
        // The polygons are convex, so each of them is crossed only once.
        for (int i = 0; i < LongestWay; i++)
        {
            var (edge, leaves) = FindExit(polygon, from, way);
            if (edge < 0 || leaves >= 1f)
                return (false, On(polygon, to));
            reached = Math.Max(reached, leaves);
            Vector3 place = from + way * reached;
            Polygon? next = null;
            foreach (Link link in polygon.Links)
                if (link.Edge == edge && !link.To.IsJump && filter.Passes(link.To) && IsOpen(polygon, link, place))
                    next = link.To;
            if (next is null)
                return (true, On(polygon, place));
            polygon = next;
        }
        return (true, On(polygon, from + way * reached));
    }

    static Vector3 On(Polygon polygon, Vector3 place) => new(place.x, polygon.GetHeight(place), place.z);

    /// <summary>
    /// Finds the edge over which a line leaves a polygon. Returns the edge, and the position on the line as a fraction of its
    /// length.
    /// </summary>
    static (int Edge, float Share) FindExit(Polygon polygon, Vector3 from, Vector3 way)
    {
        var (edge, share) = (-1, float.MaxValue);
        Vector3[] corners = polygon.Corners;
        for (int i = 0; i < corners.Length; i++)
        {
            Vector3 a = corners[i],
                side = corners[(i + 1) % corners.Length] - a;
            // The vertices are in clockwise order, seen from above. The outside of an edge is therefore on its left.
            float outwards = side.x * way.z - side.z * way.x;
            if (outwards <= 0f)
                continue;
            float at = (side.x * (a.z - from.z) - side.z * (a.x - from.x)) / outwards;
            if (at < share)
                (edge, share) = (i, at);
        }
        return (edge, share);
    }

    /// <summary>Returns whether a position on an edge is inside the opening of a connection.</summary>
    static bool IsOpen(Polygon polygon, Link link, Vector3 place)
    {
        if (link is { Min: 0, Max: 255 })
            return true;
        Vector3 a = polygon.Corners[link.Edge],
            b = polygon.Corners[(link.Edge + 1) % polygon.Corners.Length];
        Flat.SquareDistance(place, a, b, out float share);
        return share * 255f >= link.Min && share * 255f <= link.Max;
    }
}
