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
    const int MostPolygons = 16384;

    /// <summary>The flag of walkable polygons. Their area is <see cref="WalkableArea"/>.</summary>
    const ushort Walkable = 1;
    const byte WalkableArea = 0;

    /// <summary>
    /// The maximum number of detail vertices and of detail triangles of a polygon. Their indices are stored as bytes.
    /// </summary>
    const int MostDetails = 255;

    /// <summary>
    /// Returns the navigation mesh as a set of tiles. If the terrain has too many triangles for the given tile size, the size
    /// of all tiles is halved until they fit.
    /// </summary>
    /// <exception cref="NavMeshException">
    /// The terrain has too many triangles for the smallest tiles, or no part of it is walkable.
    /// </exception>
    public static byte[] Bake(WalkSettings settings, IEnumerable<Triangle> ground, IEnumerable<Triangle> obstacles)
    {
        var land = new Land(ground);
        var grid = new WalkGrid(settings, land, obstacles);
        while (true)
            try
            {
                return Bake(settings, land, grid);
            }
            catch (AggregateException all) when (all.InnerException is NavMeshException fault)
            {
                // Halves of an odd size would not cover the grid.
                if (settings.Tile % 2 != 0)
                    throw fault;
                settings = settings with { Tile = settings.Tile / 2 };
            }
    }

    static byte[] Bake(WalkSettings settings, Land land, WalkGrid grid)
    {
        var (across, along) = (grid.Width / settings.Tile, grid.Depth / settings.Tile);
        byte[][] tiles = new byte[across * along][];
        Parallel.For(0, tiles.Length, i => tiles[i] = BakeTile(settings, land, grid, i % across, i / across));
        byte[][] used = [.. tiles.Where(tile => tile.Length > 0)];
        if (used.Length == 0)
            throw new NavMeshException(
                "No part of the ground can be walked on: it is too steep, too narrow or full of obstacles."
            );

        var output = new MemoryStream();
        using var writer = new BinaryWriter(output);
        writer.Write(SetMagic);
        writer.Write(1);
        writer.Write(used.Length);
        Write(writer, grid.PlaceOf(0, 0));
        writer.Write(settings.Tile * settings.Cell);
        writer.Write(settings.Tile * settings.Cell);
        writer.Write(used.Length);
        writer.Write(MostPolygons);
        for (int i = 0; i < used.Length; i++)
        {
            writer.Write(i + 1);
            writer.Write(used[i].Length);
            writer.Write(used[i]);
        }
        return output.ToArray();
    }

    static byte[] BakeTile(WalkSettings settings, Land land, WalkGrid grid, int tileX, int tileZ)
    {
        int size = settings.Tile;
        List<Corner[]> pieces = Pieces.Of(Outline.Find(size, (x, z) => grid[tileX * size + x, tileZ * size + z]));
        if (pieces.Count == 0)
            return [];
        Corner[] corners = [.. pieces.SelectMany(piece => piece).Distinct()];
        Vector3[] places = Array.ConvertAll(
            corners,
            corner =>
            {
                Vector3 place = grid.PlaceOf(tileX * size + corner.X, tileZ * size + corner.Z);
                return new Vector3(place.x, land.At(place.x, place.z)?.Height ?? 0f, place.z);
            }
        );
        Detail[] details =
        [
            .. pieces.Select(piece => FindDetail([.. piece.Select(c => places[Array.IndexOf(corners, c)])], land)),
        ];

        var output = new MemoryStream();
        using var writer = new BinaryWriter(output);
        int links = pieces.Sum(piece => piece.Length) * 3;
        foreach (int number in (int[])[TileMagic, TileVersion, tileX, tileZ, 0, 0, pieces.Count, corners.Length, links])
            writer.Write(number);
        writer.Write(pieces.Count);
        writer.Write(details.Sum(detail => detail.Places.Count));
        writer.Write(details.Sum(detail => detail.Triangles.Count));
        writer.Write(0);
        writer.Write(0);
        writer.Write(pieces.Count);
        writer.Write(settings.Height);
        writer.Write(settings.Radius);
        writer.Write(settings.Climb);
        Write(writer, places.Aggregate(Vector3.Min));
        Write(writer, places.Aggregate(Vector3.Max));
        writer.Write(1f / settings.Cell);
        foreach (Vector3 place in places)
            Write(writer, place);
        foreach (Corner[] piece in pieces)
            WritePiece(writer, piece, pieces, corners, size);
        writer.Write(new byte[links * LinkSize]);
        WriteDetails(writer, details);
        return output.ToArray();
    }

    static void WritePiece(BinaryWriter writer, Corner[] piece, List<Corner[]> pieces, Corner[] corners, int size)
    {
        const int Most = 6;
        writer.Write(uint.MaxValue); // no link
        for (int i = 0; i < Most; i++)
            writer.Write((ushort)(i < piece.Length ? Array.IndexOf(corners, piece[i]) : 0));
        for (int i = 0; i < Most; i++)
            writer.Write((ushort)(i < piece.Length ? Neighbour(piece[i], piece[(i + 1) % piece.Length]) : 0));
        writer.Write(Walkable);
        writer.Write((byte)piece.Length);
        writer.Write(WalkableArea);

        int Neighbour(Corner from, Corner to)
        {
            const int Border = 0x8000;
            int other = pieces.FindIndex(p => Array.IndexOf(p, to) is >= 0 and var i && p[(i + 1) % p.Length] == from);
            return other >= 0 ? other + 1
                : Outline.SideOf(from, to, size) is >= 0 and var side ? Border | side
                : 0;
        }
    }

    static void WriteDetails(BinaryWriter writer, Detail[] details)
    {
        int firstPlace = 0,
            firstTriangle = 0;
        foreach (Detail detail in details)
        {
            writer.Write(firstPlace);
            writer.Write(firstTriangle);
            writer.Write((byte)detail.Places.Count);
            writer.Write((byte)detail.Triangles.Count);
            writer.Write((ushort)0);
            firstPlace += detail.Places.Count;
            firstTriangle += detail.Triangles.Count;
        }
        foreach (Detail detail in details)
        foreach (Vector3 place in detail.Places)
            Write(writer, place);
        foreach (Detail detail in details)
        foreach (var (a, b, c, edges) in detail.Triangles)
            writer.Write([a, b, c, edges]);
    }

    /// <summary>Returns the surface of the terrain within a polygon.</summary>
    static Detail FindDetail(Vector3[] piece, Land land)
    {
        List<Vector3> places = [];
        var triangles = new List<(byte, byte, byte, byte)>();
        var (min, max) = (piece.Aggregate(Vector3.Min), piece.Aggregate(Vector3.Max));
        foreach (Triangle ground in land.Around(min, max))
        {
            List<Vector3> part = ground.Cut(piece);
            for (int i = 2; i < part.Count; i++)
            {
                if (Vector3.Cross(part[i - 1] - part[0], part[i] - part[0]).magnitude < 1e-4f)
                    continue;
                int a = Find(part[0]),
                    b = Find(part[i - 1]),
                    c = Find(part[i]);
                if (piece.Length + places.Count > MostDetails || triangles.Count == MostDetails)
                    throw new NavMeshException(
                        $"The ground near {piece[0]} has too many small triangles: use a simpler mesh there."
                    );
                triangles.Add(((byte)a, (byte)b, (byte)c, (byte)(Outer(a, b) | Outer(b, c) << 2 | Outer(c, a) << 4)));
            }
        }
        return triangles.Count > 0 ? new(places, triangles) : Plain(piece.Length);

        int Find(Vector3 place)
        {
            int known = Array.FindIndex(piece, corner => (corner - place).sqrMagnitude < 1e-6f);
            if (known >= 0)
                return known;
            known = places.FindIndex(corner => (corner - place).sqrMagnitude < 1e-6f);
            if (known < 0)
            {
                known = places.Count;
                places.Add(place);
            }
            return piece.Length + known;
        }

        // Returns 1 if the edge lies on the border of the polygon, otherwise 0.
        int Outer(int a, int b)
        {
            for (int i = 0; i < piece.Length; i++)
                if (IsOn(PlaceOf(a), i) && IsOn(PlaceOf(b), i))
                    return 1;
            return 0;
        }
        Vector3 PlaceOf(int i) => i < piece.Length ? piece[i] : places[i - piece.Length];
        bool IsOn(Vector3 place, int edge)
        {
            Vector3 from = piece[edge],
                side = piece[(edge + 1) % piece.Length] - from;
            return MathF.Abs(side.x * (place.z - from.z) - side.z * (place.x - from.x))
                < 1e-3f * new Vector2(side.x, side.z).magnitude;
        }
    }

    /// <summary>Returns the polygon itself as a fan of triangles, without additional vertices.</summary>
    static Detail Plain(int corners) =>
        new(
            [],
            [
                .. Enumerable
                    .Range(1, corners - 2)
                    .Select(i =>
                        ((byte)0, (byte)i, (byte)(i + 1), (byte)((i == 1 ? 1 : 0) | 1 << 2 | (i == corners - 2 ? 1 << 4 : 0)))
                    ),
            ]
        );

    static void Write(BinaryWriter writer, Vector3 v) => writer.Write(MemoryMarshal.AsBytes(new ReadOnlySpan<Vector3>(in v)));

    sealed record Detail(List<Vector3> Places, List<(byte A, byte B, byte C, byte Edges)> Triangles);
}

/// <summary>
/// The exception that is thrown when no navigation mesh can be baked for a terrain. The message is for the author of the scene.
/// </summary>
public sealed class NavMeshException(string message) : Exception(message);
