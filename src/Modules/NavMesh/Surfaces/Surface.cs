using System.Buffers.Binary;
using System.Runtime.InteropServices;
using Engine;

namespace Modules.NavMesh.Surfaces;

/// <summary>
/// A walkable surface of convex polygons in square tiles. The class reads the tiles of the library Detour and returns the same
/// results; see the notice in this folder.
/// </summary>
sealed partial class Surface
{
    /// <summary>
    /// The minimum size of a tile. A search checks every tile within its range, which would take too long with smaller tiles.
    /// </summary>
    const float MinTileSize = 0.1f;

    readonly Dictionary<(int X, int Z), List<Tile>> tiles = [];
    readonly SurfaceParameters parameters;

    Surface(SurfaceParameters parameters) => this.parameters = parameters;

    /// <summary>
    /// Reads a set of tiles: a magic number, version 1, the number of tiles and the <see cref="SurfaceParameters"/>, then the
    /// reference, the size and the data of each tile. A reference or size of 0 ends the set early.
    /// </summary>
    /// <exception cref="InvalidDataException">The data is not a set of tiles, or is damaged.</exception>
    public static Surface Load(ReadOnlySpan<byte> data)
    {
        const int Magic = 0x4d534554,
            Version = 1,
            ParametersOffset = 12,
            TilesOffset = 40;
        if (data.Length < TilesOffset || ReadInt32(data, 0) != Magic || ReadInt32(data, 4) != Version)
            throw new InvalidDataException("The data is not a set of tiles.");
        SurfaceParameters parameters = MemoryMarshal.Read<SurfaceParameters>(data[ParametersOffset..]);
        if (!(parameters.TileWidth >= MinTileSize && parameters.TileDepth >= MinTileSize))
            throw new InvalidDataException("The tiles are too small.");
        var surface = new Surface(parameters);
        try
        {
            surface.AddTiles(ReadInt32(data, 8), data[TilesOffset..]);
        }
        catch (Exception error) when (error is IndexOutOfRangeException or ArgumentOutOfRangeException)
        {
            throw new InvalidDataException("The tiles are damaged or incomplete.", error);
        }
        return surface;
    }

    void AddTiles(int count, ReadOnlySpan<byte> data)
    {
        const int HeaderSize = 8;
        for (int i = 0; i < count; i++)
        {
            uint reference = BinaryPrimitives.ReadUInt32LittleEndian(data);
            int size = ReadInt32(data, 4);
            if (reference == 0 || size == 0)
                break;
            AddTile(new Tile(data.Slice(HeaderSize, size)));
            data = data[(HeaderSize + size)..];
        }
    }

    static int ReadInt32(ReadOnlySpan<byte> data, int offset) => BinaryPrimitives.ReadInt32LittleEndian(data[offset..]);

    void AddTile(Tile tile)
    {
        if (!tiles.TryGetValue((tile.X, tile.Z), out var layers))
            tiles.Add((tile.X, tile.Z), layers = []);
        if (layers.Exists(other => other.Layer == tile.Layer))
            throw new InvalidDataException("Two tiles have the same position and layer.");
        layers.Add(tile);
        TileLinks.Connect(tile, GetTiles);
    }

    IReadOnlyList<Tile> GetTiles(int x, int z) => tiles.TryGetValue((x, z), out var layers) ? layers : [];

    /// <summary>
    /// Returns the point of the ground that is nearest to a position, or null if there is no ground within the given extents.
    /// </summary>
    public (Polygon Polygon, Vector3 Point)? FindNearest(Vector3 position, Vector3 extents, QueryFilter filter)
    {
        var (minX, minZ) = GetTileCoordinates(position - extents);
        var (maxX, maxZ) = GetTileCoordinates(position + extents);
        float minDistance = float.MaxValue;
        (Polygon, Vector3)? nearest = null;
        for (int z = minZ; z <= maxZ; z++)
        for (int x = minX; x <= maxX; x++)
            foreach (Tile tile in GetTiles(x, z))
                tile.FindNearest(position, extents, filter, ref minDistance, ref nearest);
        return nearest;
    }

    (int X, int Z) GetTileCoordinates(Vector3 position)
    {
        return (
            GetIndex(position.x - parameters.Origin.x, parameters.TileWidth),
            GetIndex(position.z - parameters.Origin.z, parameters.TileDepth)
        );

        // The number is limited, because scripts can pass any position. No surface is larger than the limit.
        static int GetIndex(float distance, float size) => (int)Math.Clamp(MathF.Floor(distance / size), -1e6f, 1e6f);
    }
}

/// <summary>The position and size of a surface's tiles, and the maximum numbers of tiles and polygons.</summary>
[StructLayout(LayoutKind.Sequential)]
readonly record struct SurfaceParameters(Vector3 Origin, float TileWidth, float TileDepth, int MaxTiles, int MaxPolygons);
