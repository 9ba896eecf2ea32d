/*
 * Turns ground and obstacle triangles into one byte array: a header, then a block for each tile
 * that has polygons. The public `Bake` builds the terrain index and the grid once, then calls the
 * private overload, with halved tiles after each overflow of a detail mesh. That overload runs
 * `BakeTile` in parallel, which turns cells into outlines, outlines into polygons, and cuts the
 * terrain to each polygon. The written data refers to corners, polygons and details by position,
 * so the order of these lists must not change.
 */
using System.Runtime.InteropServices;
using Engine;

namespace Baking;

/// <summary>
/// Bakes the navigation mesh of a scene as a set of tiles, in the format that the module vosk_nav_mesh reads. The client loads
/// it from "navigation/SCENE.bytes".
/// </summary>
public static class NavMeshBaker
{
    const int SetMagic = 0x4d534554;
    const int TileMagic = 0x444e4156;
    const int TileVersion = 7;
    const int LinkSize = 12;
    const int MaxPolygons = 16384;

    /// <summary>The flag of walkable polygons. Their area is <see cref="WalkableArea"/>.</summary>
    const ushort Walkable = 1;
    const byte WalkableArea = 0;

    /// <summary>
    /// The maximum number of vertices, including the corners of the polygon, and of triangles in the detail mesh of a polygon.
    /// Both numbers are stored as bytes.
    /// </summary>
    const int MaxDetails = 255;

    /// <summary>
    /// Returns the navigation mesh as a set of tiles. The tile size of the settings is halved as long as a polygon covers too
    /// many terrain triangles.
    /// </summary>
    /// <exception cref="NavMeshException">
    /// The terrain has too many triangles for the smallest tiles, or no part of it is walkable.
    /// </exception>
    public static byte[] Bake(WalkSettings settings, IEnumerable<Triangle> ground, IEnumerable<Triangle> obstacles)
    {
        var terrain = new TerrainIndex(ground);
        var grid = new WalkGrid(settings, terrain, obstacles);
        // Ends because the tile size becomes odd at some point: 48 is followed by 24, 12, 6 and 3,
        // and an overflow at 3 goes to the caller. The grid can be kept, since half of a divisor
        // still divides its size.
        while (true)
            try
            {
                // Parallel.For wraps the exceptions of tiles in an AggregateException, which leads
                // to the retry. The exception for a mesh without polygons is thrown directly, so
                // it passes the filter and reaches the caller at once.
                return Bake(settings, terrain, grid);
            }
            catch (AggregateException aggregate) when (aggregate.InnerException is NavMeshException meshException)
            {
                // Halves of an odd size would not cover the grid.
                if (settings.TileSize % 2 != 0)
                    throw meshException;
                settings = settings with { TileSize = settings.TileSize / 2 };
            }
    }

    static byte[] Bake(WalkSettings settings, TerrainIndex terrain, WalkGrid grid)
    {
        var (tilesX, tilesZ) = (grid.Width / settings.TileSize, grid.Depth / settings.TileSize);
        byte[][] tiles = new byte[tilesX * tilesZ][];
        // Tiles are numbered row by row: with 3 tiles along x, number 7 is tile (1, 2). Each
        // iteration writes only its own element, so no lock is needed, but several threads read
        // the terrain and the grid at once.
        Parallel.For(0, tiles.Length, i => tiles[i] = BakeTile(settings, terrain, grid, i % tilesX, i / tilesX));
        byte[][] nonEmptyTiles = [.. tiles.Where(tile => tile.Length > 0)];
        if (nonEmptyTiles.Length == 0)
            throw new NavMeshException(
                "No part of the ground can be walked on: it is too steep, too narrow or full of obstacles."
            );

        var output = new MemoryStream();
        using var writer = new BinaryWriter(output);
        writer.Write(SetMagic);
        writer.Write(1);
        writer.Write(nonEmptyTiles.Length);
        Write(writer, grid.GetPosition(0, 0));
        writer.Write(settings.TileSize * settings.CellSize);
        writer.Write(settings.TileSize * settings.CellSize);
        writer.Write(nonEmptyTiles.Length);
        writer.Write(MaxPolygons);
        for (int i = 0; i < nonEmptyTiles.Length; i++)
        {
            writer.Write(i + 1);
            writer.Write(nonEmptyTiles[i].Length);
            writer.Write(nonEmptyTiles[i]);
        }
        return output.ToArray();
    }

    static byte[] BakeTile(WalkSettings settings, TerrainIndex terrain, WalkGrid grid, int tileX, int tileZ)
    {
        int size = settings.TileSize;
        List<GridPoint[]> polygons = PolygonDivider.Divide(
            OutlineFinder.Find(size, (x, z) => grid[tileX * size + x, tileZ * size + z])
        );
        if (polygons.Count == 0)
            return [];
        // Polygons share one entry per corner, and an index in this array is also the index in the
        // vertices of the tile.
        GridPoint[] corners = [.. polygons.SelectMany(polygon => polygon).Distinct()];
        Vector3[] vertices = Array.ConvertAll(
            corners,
            corner =>
            {
                Vector3 position = grid.GetPosition(tileX * size + corner.X, tileZ * size + corner.Z);
                return new Vector3(position.x, terrain.FindHighest(position.x, position.z)?.Height ?? 0f, position.z);
            }
        );
        DetailMesh[] details =
        [
            .. polygons.Select(polygon => FindDetail([.. polygon.Select(c => vertices[Array.IndexOf(corners, c)])], terrain)),
        ];

        var output = new MemoryStream();
        using var writer = new BinaryWriter(output);
        // Room for three links per polygon corner: a square and a triangle have 7 corners, which
        // gives 21 links, written below as 252 zero bytes.
        int linkCount = polygons.Sum(polygon => polygon.Length) * 3;
        foreach (int number in (int[])[TileMagic, TileVersion, tileX, tileZ, 0, 0, polygons.Count, corners.Length, linkCount])
            writer.Write(number);
        writer.Write(polygons.Count);
        writer.Write(details.Sum(detail => detail.Vertices.Count));
        writer.Write(details.Sum(detail => detail.Triangles.Count));
        writer.Write(0);
        writer.Write(0);
        writer.Write(polygons.Count);
        writer.Write(settings.Height);
        writer.Write(settings.Radius);
        writer.Write(settings.MaxStepHeight);
        Write(writer, vertices.Aggregate(Vector3.Min));
        Write(writer, vertices.Aggregate(Vector3.Max));
        writer.Write(1f / settings.CellSize);
        foreach (Vector3 position in vertices)
            Write(writer, position);
        foreach (GridPoint[] polygon in polygons)
            WritePolygon(writer, polygon, polygons, corners, size);
        writer.Write(new byte[linkCount * LinkSize]);
        WriteDetails(writer, details);
        return output.ToArray();
    }

    /// <summary>
    /// Writes 32 bytes for any number of corners. Unused slots are 0, which is also a valid corner
    /// index, so only the stored length tells them apart. The polygon must not have more than 6
    /// corners, as further ones get no slot.
    /// </summary>
    static void WritePolygon(BinaryWriter writer, GridPoint[] polygon, List<GridPoint[]> polygons, GridPoint[] corners, int size)
    {
        const int MaxVertices = 6;
        writer.Write(uint.MaxValue); // no link
        for (int i = 0; i < MaxVertices; i++)
            writer.Write((ushort)(i < polygon.Length ? Array.IndexOf(corners, polygon[i]) : 0));
        for (int i = 0; i < MaxVertices; i++)
            writer.Write((ushort)(i < polygon.Length ? GetNeighbor(polygon[i], polygon[(i + 1) % polygon.Length]) : 0));
        writer.Write(Walkable);
        writer.Write((byte)polygon.Length);
        writer.Write(WalkableArea);

        // Relies on polygons that run in the same direction, so that a neighbor passes the common
        // edge from end to start: for the edge B to C of [A, B, C], the polygon [C, B, D] matches.
        int GetNeighbor(GridPoint start, GridPoint end)
        {
            const int Border = 0x8000;
            int other = polygons.FindIndex(p => Array.IndexOf(p, end) is >= 0 and var i && p[(i + 1) % p.Length] == start);
            // Polygon numbers start at 1 because 0 means no neighbor. The third polygon gives 3,
            // and an edge on side 2 of the tile gives 0x8002. The two stay distinct as long as
            // polygon numbers are below 0x8000.
            return other >= 0 ? other + 1
                : OutlineFinder.GetTileSide(start, end, size) is >= 0 and var side ? Border | side
                : 0;
        }
    }

    static void WriteDetails(BinaryWriter writer, DetailMesh[] details)
    {
        // Running totals locate each mesh in the common lists below. If the first two have 0 and 3
        // vertices and 2 and 5 triangles, the third starts at vertex 3 and triangle 7.
        int firstVertex = 0,
            firstTriangle = 0;
        foreach (DetailMesh detail in details)
        {
            writer.Write(firstVertex);
            writer.Write(firstTriangle);
            writer.Write((byte)detail.Vertices.Count);
            writer.Write((byte)detail.Triangles.Count);
            writer.Write((ushort)0);
            firstVertex += detail.Vertices.Count;
            firstTriangle += detail.Triangles.Count;
        }
        foreach (DetailMesh detail in details)
        foreach (Vector3 vertex in detail.Vertices)
            Write(writer, vertex);
        foreach (DetailMesh detail in details)
        foreach (var (a, b, c, edges) in detail.Triangles)
            writer.Write([a, b, c, edges]);
    }

    /// <summary>Returns the surface of the terrain within a polygon.</summary>
    static DetailMesh FindDetail(Vector3[] polygon, TerrainIndex terrain)
    {
        List<Vector3> vertices = [];
        var triangles = new List<(byte, byte, byte, byte)>();
        var (min, max) = (polygon.Aggregate(Vector3.Min), polygon.Aggregate(Vector3.Max));
        foreach (Triangle triangle in terrain.FindInBounds(min, max))
        {
            List<Vector3> clipped = triangle.Clip(polygon);
            for (int i = 2; i < clipped.Count; i++)
            {
                // The magnitude is twice the area. Slivers are skipped before their vertices are
                // looked up, so they do not count towards the limit.
                if (Vector3.Cross(clipped[i - 1] - clipped[0], clipped[i] - clipped[0]).magnitude < 1e-4f)
                    continue;
                int a = GetVertexIndex(clipped[0]),
                    b = GetVertexIndex(clipped[i - 1]),
                    c = GetVertexIndex(clipped[i]);
                // The vertices of this triangle are already counted here, the triangle itself is
                // not. So 255 of each are possible, and indices up to 254 fit into the bytes
                // below. A hexagon leaves room for 249 additional vertices.
                if (polygon.Length + vertices.Count > MaxDetails || triangles.Count == MaxDetails)
                    throw new NavMeshException(
                        $"The ground near {polygon[0]} has too many small triangles: use a simpler mesh there."
                    );
                // Each edge has two bits. If a-b and c-a lie on the border but b-c does not, the
                // flags are 1 | 16 = 17.
                triangles.Add(
                    ((byte)a, (byte)b, (byte)c, (byte)(GetBorderFlag(a, b) | GetBorderFlag(b, c) << 2 | GetBorderFlag(c, a) << 4))
                );
            }
        }
        return triangles.Count > 0 ? new(vertices, triangles) : CreateFan(polygon.Length);

        // Points closer than 0.001, the root of 1e-6, become one vertex, so adjacent triangles
        // share it. Polygon corners come first and are not stored again: with 4 corners, the first
        // additional vertex has index 4.
        int GetVertexIndex(Vector3 position)
        {
            int index = Array.FindIndex(polygon, corner => (corner - position).sqrMagnitude < 1e-6f);
            if (index >= 0)
                return index;
            index = vertices.FindIndex(corner => (corner - position).sqrMagnitude < 1e-6f);
            if (index < 0)
            {
                index = vertices.Count;
                vertices.Add(position);
            }
            return polygon.Length + index;
        }

        // Returns 1 if the edge lies on the border of the polygon, otherwise 0.
        int GetBorderFlag(int a, int b)
        {
            // Both ends must lie on the same polygon edge, since a line between two different
            // edges crosses the interior.
            for (int i = 0; i < polygon.Length; i++)
                if (IsOnEdge(GetVertex(a), i) && IsOnEdge(GetVertex(b), i))
                    return 1;
            return 0;
        }
        Vector3 GetVertex(int i) => i < polygon.Length ? polygon[i] : vertices[i - polygon.Length];
        bool IsOnEdge(Vector3 position, int edge)
        {
            Vector3 start = polygon[edge],
                direction = polygon[(edge + 1) % polygon.Length] - start;
            // The left side is the distance from the line times the length of the edge, so this
            // tests for a distance below 0.001 without a division. Height is ignored, and an edge
            // of length 0 never matches.
            return MathF.Abs(direction.x * (position.z - start.z) - direction.z * (position.x - start.x))
                < 1e-3f * new Vector2(direction.x, direction.z).magnitude;
        }
    }

    /// <summary>Returns the polygon itself as a fan of triangles, without additional vertices.</summary>
    static DetailMesh CreateFan(int vertexCount) =>
        new(
            [],
            [
                .. Enumerable
                    .Range(1, vertexCount - 2)
                    .Select(i =>
                        ((byte)0, (byte)i, (byte)(i + 1), (byte)((i == 1 ? 1 : 0) | 1 << 2 | (i == vertexCount - 2 ? 1 << 4 : 0)))
                    ),
            ]
        );

    /// <summary>
    /// Copies the struct as it lies in memory, so the output depends on the field layout of Vector3
    /// and the byte order of the machine.
    /// </summary>
    static void Write(BinaryWriter writer, Vector3 v) => writer.Write(MemoryMarshal.AsBytes(new ReadOnlySpan<Vector3>(in v)));

    sealed record DetailMesh(List<Vector3> Vertices, List<(byte A, byte B, byte C, byte Edges)> Triangles);
}

/// <summary>
/// The exception that is thrown when no navigation mesh can be baked for a terrain. The message is for the author of the scene.
/// </summary>
public sealed class NavMeshException(string message) : Exception(message);
