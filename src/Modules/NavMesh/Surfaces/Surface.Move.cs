using Engine;

namespace Modules.NavMesh.Surfaces;

partial class Surface
{
    readonly Queue<Polygon> pendingPolygons = [];
    readonly HashSet<Polygon> visitedPolygons = [];

    /// <summary>
    /// Moves a position straight toward a nearby target, as far as the ground allows, and along the edges where the ground ends.
    /// Heights are ignored, so that an object on a bridge stays on it.
    /// </summary>
    /// <returns>
    /// The new position and the polygon that contains it. The height is that of the target, or that of the edge.
    /// </returns>
    public (Polygon Polygon, Vector3 Position) MoveAlong(Polygon start, Vector3 from, Vector3 to, QueryFilter filter)
    {
        Vector3 center = from + (to - from) * 0.5f;
        float radius = Vector3.Distance(from, to) / 2f + 0.001f;
        var (nearestPolygon, nearestPoint, minDistance) = (start, from, float.MaxValue);
        pendingPolygons.Clear();
        visitedPolygons.Clear();
        pendingPolygons.Enqueue(start);
        visitedPolygons.Add(start);
        while (pendingPolygons.TryDequeue(out Polygon? polygon))
        {
            if (PlanarGeometry.Contains(polygon.Vertices, to))
                return (polygon, to);
            int vertexCount = polygon.Vertices.Length;
            for (int i = 0; i < vertexCount; i++)
            {
                // The first edge to test is the last one of the polygon.
                int edge = (i + vertexCount - 1) % vertexCount;
                Vector3 a = polygon.Vertices[edge],
                    b = polygon.Vertices[i];
                foreach (Link link in polygon.Links)
                {
                    bool isNear = link.Edge == edge && PlanarGeometry.SquaredDistance(center, a, b, out _) <= radius * radius;
                    if (isNear && filter.Passes(link.To) && visitedPolygons.Add(link.To))
                        pendingPolygons.Enqueue(link.To);
                }
                // Test all edges, not only walls: because of rounding errors, a position on the line between two polygons can be
                // outside both.
                float distance = PlanarGeometry.SquaredDistance(to, a, b, out float fraction);
                if (distance < minDistance)
                    (nearestPolygon, nearestPoint, minDistance) = (polygon, a + (b - a) * fraction, distance);
            }
        }
        return (nearestPolygon, nearestPoint);
    }
}
