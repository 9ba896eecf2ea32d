using Engine;

namespace Modules.NavMesh.Surfaces;

/// <summary>A square tile of a surface. Several tiles can be above each other, as layers.</summary>
sealed class Tile
{
    readonly Polygon[] groundPolygons;
    readonly (Vector3 Min, Vector3 Max)[] bounds;

    /// <exception cref="InvalidDataException">The data is not a tile, or is damaged.</exception>
    /// <exception cref="IndexOutOfRangeException">A table of the tile refers to a missing entry of another table.</exception>
    public Tile(ReadOnlySpan<byte> bytes)
    {
        var data = new TileData(bytes);
        (X, Z, Layer) = (data.Header.X, data.Header.Z, data.Header.Layer);
        (Height, Climb) = (data.Header.WalkableHeight, data.Header.WalkableClimb);
        Polygons = new Polygon[data.Polygons.Length];
        for (int i = 0; i < Polygons.Length; i++)
            Polygons[i] = ReadPolygon(data, i);
        Jumps = [.. data.Jumps];
        if (Jumps.Any(jump => !Polygons[jump.Polygon].IsJump))
            throw new InvalidDataException("A jump refers to a polygon that is not a jump.");
        groundPolygons = [.. Polygons.Where(polygon => !polygon.IsJump)];
        bounds = [.. groundPolygons.Select(GetBounds)];
    }

    public int X { get; }
    public int Z { get; }
    public int Layer { get; }

    /// <summary>Gets the height of the units for which the tile was made.</summary>
    public float Height { get; }

    /// <summary>Gets the maximum height of a step that the units of the tile can climb.</summary>
    public float Climb { get; }

    public Polygon[] Polygons { get; }
    public JumpData[] Jumps { get; }

    /// <summary>Finds the point of the ground that is nearest to a position, within the given extents.</summary>
    /// <param name="minDistance">
    /// The squared distance of the nearest point so far. Directly above or below the ground, only the height that exceeds
    /// <see cref="Climb"/> counts.
    /// </param>
    public void FindNearest(
        Vector3 position,
        Vector3 extents,
        QueryFilter filter,
        ref float minDistance,
        ref (Polygon, Vector3)? nearest
    )
    {
        Vector3 min = position - extents,
            max = position + extents;
        for (int i = 0; i < bounds.Length; i++)
        {
            ref readonly var box = ref bounds[i];
            if (box.Min.x > max.x || box.Max.x < min.x || box.Min.z > max.z || box.Max.z < min.z)
                continue;
            if (box.Min.y > max.y || box.Max.y < min.y || !filter.Passes(groundPolygons[i]))
                continue;
            Vector3 point = groundPolygons[i].GetNearestPoint(position, out bool isOver);
            float excessHeight = Math.Max(Math.Abs(position.y - point.y) - Climb, 0f),
                distance = isOver ? excessHeight * excessHeight : (position - point).sqrMagnitude;
            if (distance < minDistance)
                (minDistance, nearest) = (distance, (groundPolygons[i], point));
        }
    }

    Polygon ReadPolygon(in TileData data, int index)
    {
        PolygonData polygon = data.Polygons[index];
        var vertices = new Vector3[polygon.VertexCount];
        for (int i = 0; i < vertices.Length; i++)
            vertices[i] = data.Vertices[polygon.VertexIndices[i]];
        if (vertices.Length < (polygon.IsJump ? 2 : 3))
            throw new InvalidDataException("A polygon of the tile has too few vertices.");
        Vector3[] triangleVertices = [];
        List<(Vector3, Vector3)> outerEdges = [],
            innerEdges = [];
        if (!polygon.IsJump)
        {
            DetailData detail = data.Details[index];
            triangleVertices = new Vector3[3 * detail.TriangleCount];
            for (int i = 0; i < detail.TriangleCount; i++)
            {
                TriangleData triangleData = data.Triangles[detail.FirstTriangle + i];
                ReadOnlySpan<byte> vertexIndices = [triangleData.A, triangleData.B, triangleData.C];
                Span<Vector3> triangle = triangleVertices.AsSpan(3 * i, 3);
                for (int k = 0; k < 3; k++)
                    triangle[k] =
                        vertexIndices[k] < vertices.Length
                            ? vertices[vertexIndices[k]]
                            : data.DetailVertices[detail.FirstVertex + vertexIndices[k] - vertices.Length];
                for (int k = 0; k < 3; k++)
                    ((triangleData.EdgeFlags >> (2 * k) & 1) != 0 ? outerEdges : innerEdges).Add(
                        (triangle[k], triangle[(k + 1) % 3])
                    );
            }
            // Older tools do not mark the outer edges.
            if (outerEdges.Count == 0)
                (outerEdges, innerEdges) = (innerEdges, []);
        }
        return new Polygon
        {
            Tile = this,
            Vertices = vertices,
            IsJump = polygon.IsJump,
            Flags = polygon.Flags,
            Neighbors = polygon.Neighbors[..vertices.Length].ToArray(),
            TriangleVertices = triangleVertices,
            Edges = [.. outerEdges, .. innerEdges],
            OuterEdgeCount = outerEdges.Count,
        };
    }

    static (Vector3 Min, Vector3 Max) GetBounds(Polygon polygon)
    {
        var (min, max) = (polygon.Vertices[0], polygon.Vertices[0]);
        foreach (Vector3 vertex in (ReadOnlySpan<Vector3>)[.. polygon.Vertices, .. polygon.TriangleVertices])
            (min, max) = (Vector3.Min(min, vertex), Vector3.Max(max, vertex));
        return (min, max);
    }
}
