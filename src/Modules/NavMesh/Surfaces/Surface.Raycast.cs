using Engine;

namespace Modules.NavMesh.Surfaces;

partial class Surface
{
    /// <summary>Moves straight toward a target until the ground ends. Heights are ignored.</summary>
    /// <returns>Whether the ground ends before the target, and the position that was reached.</returns>
    public static (bool Hit, Vector3 Position) Raycast(Polygon start, Vector3 from, Vector3 to, QueryFilter filter)
    {
        Polygon polygon = start;
        Vector3 direction = to - from;
        float reachedFraction = 0f;
        // The polygons are convex, so each of them is crossed only once.
        for (int i = 0; i < MaxPathLength; i++)
        {
            var (edge, exitFraction) = FindExit(polygon, from, direction);
            if (edge < 0 || exitFraction >= 1f)
                return (false, AtPolygonHeight(polygon, to));
            reachedFraction = Math.Max(reachedFraction, exitFraction);
            Vector3 position = from + direction * reachedFraction;
            Polygon? nextPolygon = null;
            foreach (Link link in polygon.Links)
                if (link.Edge == edge && !link.To.IsJump && filter.Passes(link.To) && IsInOpening(polygon, link, position))
                    nextPolygon = link.To;
            if (nextPolygon is null)
                return (true, AtPolygonHeight(polygon, position));
            polygon = nextPolygon;
        }
        return (true, AtPolygonHeight(polygon, from + direction * reachedFraction));
    }

    static Vector3 AtPolygonHeight(Polygon polygon, Vector3 position) => new(position.x, polygon.GetHeight(position), position.z);

    /// <summary>
    /// Finds the edge over which a line leaves a polygon. Returns the edge, and the position on the line as a fraction of its
    /// length.
    /// </summary>
    static (int Edge, float Fraction) FindExit(Polygon polygon, Vector3 from, Vector3 direction)
    {
        var (edge, exitFraction) = (-1, float.MaxValue);
        Vector3[] vertices = polygon.Vertices;
        for (int i = 0; i < vertices.Length; i++)
        {
            Vector3 a = vertices[i],
                edgeDirection = vertices[(i + 1) % vertices.Length] - a;
            // The vertices are in clockwise order, seen from above. The outside of an edge is therefore on its left.
            float outwardComponent = edgeDirection.x * direction.z - edgeDirection.z * direction.x;
            if (outwardComponent <= 0f)
                continue;
            float fraction = (edgeDirection.x * (a.z - from.z) - edgeDirection.z * (a.x - from.x)) / outwardComponent;
            if (fraction < exitFraction)
                (edge, exitFraction) = (i, fraction);
        }
        return (edge, exitFraction);
    }

    /// <summary>Returns whether a position on an edge is inside the opening of a connection.</summary>
    static bool IsInOpening(Polygon polygon, Link link, Vector3 position)
    {
        if (link is { Min: 0, Max: 255 })
            return true;
        Vector3 a = polygon.Vertices[link.Edge],
            b = polygon.Vertices[(link.Edge + 1) % polygon.Vertices.Length];
        PlanarGeometry.SquaredDistance(position, a, b, out float fraction);
        return fraction * 255f >= link.Min && fraction * 255f <= link.Max;
    }
}
