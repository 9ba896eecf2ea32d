using Engine;

namespace Modules.NavMesh.Surfaces;

partial class Surface
{
    /// <summary>Goes straight towards a place until the ground ends. Heights do not count.</summary>
    /// <returns>Whether it ends before the place is reached, and the place that was.</returns>
    public static (bool Hit, Vector3 Place) Raycast(Polygon start, Vector3 from, Vector3 to, QueryFilter filter)
    {
        Polygon polygon = start;
        Vector3 way = to - from;
        float reached = 0f;
        // Each polygon is crossed once, since they are convex.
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

    /// <summary>The edge over which a way leaves a polygon, and which part of the way lies before it.</summary>
    static (int Edge, float Share) FindExit(Polygon polygon, Vector3 from, Vector3 way)
    {
        var (edge, share) = (-1, float.MaxValue);
        Vector3[] corners = polygon.Corners;
        for (int i = 0; i < corners.Length; i++)
        {
            Vector3 a = corners[i],
                side = corners[(i + 1) % corners.Length] - a;
            // Corners run clockwise, seen from above: outwards is to the left of an edge.
            float outwards = side.x * way.z - side.z * way.x;
            if (outwards <= 0f)
                continue;
            float at = (side.x * (a.z - from.z) - side.z * (a.x - from.x)) / outwards;
            if (at < share)
                (edge, share) = (i, at);
        }
        return (edge, share);
    }

    /// <summary>Whether a place on an edge lies in the part of it that leads on.</summary>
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
