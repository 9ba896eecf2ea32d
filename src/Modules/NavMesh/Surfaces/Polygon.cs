using Engine;

namespace Modules.NavMesh.Surfaces;

/// <summary>A way out of a polygon into another.</summary>
/// <param name="Edge">The edge that it leads over, counted by the corner that the edge begins with.</param>
/// <param name="Side">The side of the tile that it leaves by; <see cref="Inside"/> when both are in one tile.</param>
/// <param name="Min">Where on the edge the opening begins, in 255ths.</param>
readonly record struct Link(Polygon To, int Edge, int Side, byte Min = 0, byte Max = 255)
{
    public const int Inside = 0xff;

    /// <summary>Not over an edge: a jump begins or ends somewhere on the polygon.</summary>
    public const int NoEdge = 0xff;
}

/// <summary>A convex piece of ground, or a jump: two points that units can get from one to the other between.</summary>
sealed class Polygon
{
    public required Tile Tile { get; init; }
    public required Vector3[] Corners { get; init; }
    public required bool IsJump { get; init; }

    /// <summary>What kind of ground it is, as bits that filters know.</summary>
    public required ushort Flags { get; init; }

    /// <summary>What lies behind each edge, as the tile says; see <see cref="TileLinks"/>.</summary>
    public required ushort[] Neighbours { get; init; }

    /// <summary>The surface in detail, three corners each.</summary>
    public required Vector3[] Triangles { get; init; }

    /// <summary>The edges of the triangles: first the outer ones, then those between them.</summary>
    public required (Vector3 A, Vector3 B)[] Edges { get; init; }
    public required int OuterEdges { get; init; }

    /// <summary>The ways out; the order decides between ways of the same cost.</summary>
    public List<Link> Links { get; } = [];

    /// <summary>The height of the surface at a point, or of its nearest edge.</summary>
    public float GetHeight(Vector3 position)
    {
        for (int i = 0; i < Triangles.Length; i += 3)
            if (Flat.TryGetHeight(Triangles.AsSpan(i, 3), position, out float height))
                return height;
        return Flat.Nearest(position, Edges).y;
    }

    /// <summary>The same for somebody who walks, and mostly stays on a triangle for a while.</summary>
    /// <param name="triangle">The number of the triangle that was found last.</param>
    public float GetHeight(Vector3 position, ref int triangle)
    {
        float height;
        if (triangle * 3 < Triangles.Length && Flat.TryGetHeight(Triangles.AsSpan(triangle * 3, 3), position, out height))
            return height;
        for (int i = 0; i < Triangles.Length; i += 3)
            if (Flat.TryGetHeight(Triangles.AsSpan(i, 3), position, out height))
            {
                triangle = i / 3;
                return height;
            }
        return GetHeight(position);
    }

    /// <summary>The nearest point of the surface: straight above or below where that is possible.</summary>
    public Vector3 GetNearest(Vector3 position, out bool isOver)
    {
        isOver = Flat.Contains(Corners, position);
        return isOver ? new(position.x, GetHeight(position), position.z) : Flat.Nearest(position, Edges.AsSpan(0, OuterEdges));
    }

    /// <summary>The point itself where it lies over the polygon, else the nearest on its edges.</summary>
    public Vector3 Clamp(Vector3 position)
    {
        if (Flat.Contains(Corners, position))
            return position;
        float least = float.MaxValue;
        Vector3 nearest = position;
        for (int i = 0; i < Corners.Length; i++)
        {
            Vector3 a = Corners[i],
                b = Corners[(i + 1) % Corners.Length];
            float distance = Flat.SquareDistance(position, a, b, out float share);
            if (distance < least)
                (least, nearest) = (distance, a + (b - a) * share);
        }
        return nearest;
    }

    /// <summary>The two ends of the opening towards a polygon that it is linked with.</summary>
    public (Vector3 Left, Vector3 Right) GetPortal(Polygon to)
    {
        if (to.IsJump && !IsJump)
            return to.GetPortal(this);
        Link link = Links.Find(link => link.To == to);
        Vector3 left = Corners[link.Edge];
        if (IsJump)
            return (left, left);
        Vector3 right = Corners[(link.Edge + 1) % Corners.Length];
        if (link is { Min: 0, Max: 255 })
            return (left, right);
        const float Unit = 1f / 255f;
        return (left + (right - left) * (link.Min * Unit), left + (right - left) * (link.Max * Unit));
    }
}
