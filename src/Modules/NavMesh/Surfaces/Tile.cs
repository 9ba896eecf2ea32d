using Engine;

namespace Modules.NavMesh.Surfaces;

/// <summary>A square tile of a surface. Several tiles can be above each other, as layers.</summary>
sealed class Tile
{
    readonly Polygon[] ground;
    readonly (Vector3 Min, Vector3 Max)[] boxes;

    /// <exception cref="InvalidDataException">The data is not a tile, or is damaged.</exception>
    /// <exception cref="IndexOutOfRangeException">A table of the tile refers to a missing entry of another table.</exception>
    public Tile(ReadOnlySpan<byte> bytes)
    {
        var data = new TileData(bytes);
        (X, Z, Layer) = (data.Header.X, data.Header.Z, data.Header.Layer);
        (Height, Climb) = (data.Header.WalkableHeight, data.Header.WalkableClimb);
        Polygons = new Polygon[data.Polygons.Length];
        for (int i = 0; i < Polygons.Length; i++)
            Polygons[i] = Read(data, i);
        Jumps = [.. data.Jumps];
        if (Jumps.Any(jump => !Polygons[jump.Polygon].IsJump))
            throw new InvalidDataException("A jump refers to a polygon that is not a jump.");
        ground = [.. Polygons.Where(polygon => !polygon.IsJump)];
        boxes = [.. ground.Select(Box)];
    }

    public int X { get; }
    public int Z { get; }
    public int Layer { get; }

    /// <summary>Gets the height of the units for which the tile was made.</summary>
    public float Height { get; }

    /// <summary>Gets the maximum height of a step that these units can climb.</summary>
    public float Climb { get; }

    public Polygon[] Polygons { get; }
    public JumpData[] Jumps { get; }

    /// <summary>Finds the point of the ground that is nearest to a position, within reach.</summary>
    /// <param name="least">
    /// The squared distance of the nearest point so far. Directly above or below the ground, only the height that exceeds
    /// <see cref="Climb"/> counts.
    /// </param>
    public void FindNearest(Vector3 place, Vector3 reach, QueryFilter filter, ref float least, ref (Polygon, Vector3)? nearest)
    {
        Vector3 min = place - reach,
            max = place + reach;
        for (int i = 0; i < boxes.Length; i++)
        {
            ref readonly var box = ref boxes[i];
            if (box.Min.x > max.x || box.Max.x < min.x || box.Min.z > max.z || box.Max.z < min.z)
                continue;
            if (box.Min.y > max.y || box.Max.y < min.y || !filter.Passes(ground[i]))
                continue;
            Vector3 point = ground[i].GetNearest(place, out bool isOver);
            float above = Math.Max(Math.Abs(place.y - point.y) - Climb, 0f),
                distance = isOver ? above * above : (place - point).sqrMagnitude;
            if (distance < least)
                (least, nearest) = (distance, (ground[i], point));
        }
    }

    Polygon Read(in TileData data, int index)
    {
        PolygonData polygon = data.Polygons[index];
        var corners = new Vector3[polygon.CornerCount];
        for (int i = 0; i < corners.Length; i++)
            corners[i] = data.Corners[polygon.Corners[i]];
        if (corners.Length < (polygon.IsJump ? 2 : 3))
            throw new InvalidDataException("A polygon of the tile has too few vertices.");
        Vector3[] triangles = [];
        List<(Vector3, Vector3)> outer = [],
            inner = [];
        if (!polygon.IsJump)
        {
            DetailData detail = data.Details[index];
            triangles = new Vector3[3 * detail.TriangleCount];
            for (int i = 0; i < detail.TriangleCount; i++)
            {
                TriangleData triangle = data.Triangles[detail.FirstTriangle + i];
                ReadOnlySpan<byte> names = [triangle.A, triangle.B, triangle.C];
                Span<Vector3> places = triangles.AsSpan(3 * i, 3);
                for (int k = 0; k < 3; k++)
                    places[k] =
                        names[k] < corners.Length
                            ? corners[names[k]]
                            : data.DetailCorners[detail.FirstCorner + names[k] - corners.Length];
                for (int k = 0; k < 3; k++)
                    ((triangle.Edges >> (2 * k) & 1) != 0 ? outer : inner).Add((places[k], places[(k + 1) % 3]));
            }
            // Older tools do not mark the outer edges.
            if (outer.Count == 0)
                (outer, inner) = (inner, []);
        }
        return new Polygon
        {
            Tile = this,
            Corners = corners,
            IsJump = polygon.IsJump,
            Flags = polygon.Flags,
            Neighbours = polygon.Neighbours[..corners.Length].ToArray(),
            Triangles = triangles,
            Edges = [.. outer, .. inner],
            OuterEdges = outer.Count,
        };
    }

    static (Vector3 Min, Vector3 Max) Box(Polygon polygon)
    {
        var (min, max) = (polygon.Corners[0], polygon.Corners[0]);
        foreach (Vector3 corner in (ReadOnlySpan<Vector3>)[.. polygon.Corners, .. polygon.Triangles])
            (min, max) = (Vector3.Min(min, corner), Vector3.Max(max, corner));
        return (min, max);
    }
}
