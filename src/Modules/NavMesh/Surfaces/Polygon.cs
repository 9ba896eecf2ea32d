using Engine;

namespace Modules.NavMesh.Surfaces;

/// <summary>A connection from a polygon to another polygon.</summary>
/// <param name="Edge">
/// The index of the edge that the connection crosses, which is the index of the edge's first vertex. For a jump: 0 at its
/// start, 1 at its end.
/// </param>
/// <param name="Side">
/// The side of the tile that the connection crosses, or <see cref="Inside"/> if both polygons are in the same tile.
/// </param>
/// <param name="Min">The start of the opening on the edge, in units of 1/255 of the edge's length.</param>
readonly record struct Link(Polygon To, int Edge, int Side, byte Min = 0, byte Max = 255)
{
    public const int Inside = 0xff;

    /// <summary>
    /// The value of <see cref="Edge"/> if the connection crosses no edge, because a jump starts or ends inside the polygon.
    /// </summary>
    public const int NoEdge = 0xff;
}

/// <summary>A convex polygon of the ground, or a jump between two points.</summary>
sealed class Polygon
{
    public required Tile Tile { get; init; }
    public required Vector3[] Vertices { get; init; }
    public required bool IsJump { get; init; }

    /// <summary>Gets the type of the ground, as bits that filters check.</summary>
    public required ushort Flags { get; init; }

    /// <summary>Gets the number of the neighbor at each edge, as stored in the tile; see <see cref="TileLinks"/>.</summary>
    public required ushort[] Neighbors { get; init; }

    /// <summary>Gets the triangles of the detailed surface, with three vertices each.</summary>
    public required Vector3[] TriangleVertices { get; init; }

    /// <summary>Gets the edges of the triangles: first the outer edges, then the inner ones.</summary>
    public required (Vector3 A, Vector3 B)[] Edges { get; init; }
    public required int OuterEdgeCount { get; init; }

    /// <summary>
    /// Gets the connections to other polygons. Their order determines which of several paths with the same cost is chosen.
    /// </summary>
    public List<Link> Links { get; } = [];

    /// <summary>
    /// Returns the height of the surface at a position, or the height of the nearest edge if the position is outside.
    /// </summary>
    public float GetHeight(Vector3 position)
    {
        for (int i = 0; i < TriangleVertices.Length; i += 3)
            if (PlanarGeometry.TryGetHeight(TriangleVertices.AsSpan(i, 3), position, out float height))
                return height;
        return PlanarGeometry.GetNearestPoint(position, Edges).y;
    }

    /// <summary>
    /// Returns the height of the surface at a position. This overload is faster for a moving object, because it first tests the
    /// triangle of the last call.
    /// </summary>
    /// <param name="triangleIndex">The index of the triangle that was found last.</param>
    public float GetHeight(Vector3 position, ref int triangleIndex)
    {
        float height;
        if (
            triangleIndex * 3 < TriangleVertices.Length
            && PlanarGeometry.TryGetHeight(TriangleVertices.AsSpan(triangleIndex * 3, 3), position, out height)
        )
            return height;
        for (int i = 0; i < TriangleVertices.Length; i += 3)
            if (PlanarGeometry.TryGetHeight(TriangleVertices.AsSpan(i, 3), position, out height))
            {
                triangleIndex = i / 3;
                return height;
            }
        return GetHeight(position);
    }

    /// <summary>
    /// Returns the nearest point of the surface. If the position is above or below the polygon, this is the point directly below
    /// or above it.
    /// </summary>
    public Vector3 GetNearestPoint(Vector3 position, out bool isOver)
    {
        isOver = PlanarGeometry.Contains(Vertices, position);
        return isOver
            ? new(position.x, GetHeight(position), position.z)
            : PlanarGeometry.GetNearestPoint(position, Edges.AsSpan(0, OuterEdgeCount));
    }

    /// <summary>
    /// Returns the position itself if it is above or below the polygon, otherwise the nearest point on the polygon's edges.
    /// </summary>
    public Vector3 Clamp(Vector3 position)
    {
        if (PlanarGeometry.Contains(Vertices, position))
            return position;
        float minDistance = float.MaxValue;
        Vector3 nearest = position;
        for (int i = 0; i < Vertices.Length; i++)
        {
            Vector3 a = Vertices[i],
                b = Vertices[(i + 1) % Vertices.Length];
            float distance = PlanarGeometry.SquaredDistance(position, a, b, out float fraction);
            if (distance < minDistance)
                (minDistance, nearest) = (distance, a + (b - a) * fraction);
        }
        return nearest;
    }

    /// <summary>Returns the two ends of the opening toward a connected polygon.</summary>
    public (Vector3 Left, Vector3 Right) GetPortal(Polygon to)
    {
        if (to.IsJump && !IsJump)
            return to.GetPortal(this);
        Link link = Links.Find(link => link.To == to);
        Vector3 left = Vertices[link.Edge];
        if (IsJump)
            return (left, left);
        Vector3 right = Vertices[(link.Edge + 1) % Vertices.Length];
        if (link is { Min: 0, Max: 255 })
            return (left, right);
        const float Scale = 1f / 255f;
        return (left + (right - left) * (link.Min * Scale), left + (right - left) * (link.Max * Scale));
    }
}
