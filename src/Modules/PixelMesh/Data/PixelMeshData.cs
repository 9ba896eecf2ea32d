using Engine;
using Modules.Walking;

namespace Modules.PixelMesh.Data;

/// <summary>
/// The ground of a mesh: square cells that are free or blocked, and heights. Several meshes can share a map, but each has
/// separate obstacles.
/// </summary>
sealed partial class PixelMeshData
{
    readonly PixelMeshDataOrigin map;

    /// <summary>The cells. A value other than 0 means that the map or an obstacle blocks the cell.</summary>
    readonly byte[] cells;

    public PixelMeshData(PixelMeshDataOrigin map)
    {
        this.map = map;
        cells = [.. map.Cells];
        obstacles = new ushort[cells.Length];
    }

    public float MinX => map.OriginX;
    public float MinZ => map.OriginZ;
    public int XSize => map.XSize;
    public int ZSize => map.ZSize;
    public int PixelSize => map.PixelSize;
    public ReadOnlySpan<byte> Cells => cells;

    /// <summary>Returns whether a cell is free. Cells outside the grid are not free.</summary>
    public bool IsFree(int x, int z) => (uint)x < (uint)XSize && (uint)z < (uint)ZSize && cells[x * ZSize + z] == 0;

    /// <summary>Returns the distance from the edge of the map along x, in cells.</summary>
    float ToCellX(Vector3 position) => (position.x - MinX) / PixelSize;

    float ToCellZ(Vector3 position) => (position.z - MinZ) / PixelSize;

    /// <summary>Finds the cell of a position. Returns false if the position is outside the grid.</summary>
    public bool TryGetCell(Vector3 position, out (int X, int Z) cell)
    {
        float x = ToCellX(position),
            z = ToCellZ(position);
        cell = ((int)x, (int)z);
        return x >= 0f && x < XSize && z >= 0f && z < ZSize;
    }

    public bool IsObstacle(Vector3 position) => !TryGetCell(position, out var cell) || !IsFree(cell.X, cell.Z);

    /// <summary>Returns the height of the ground, or the height of the position itself if it is outside the height map.</summary>
    public float GetHeight(Vector3 position) =>
        TryGetHeight(position.x - MinX, position.z - MinZ, out float height) ? height : position.y;

    /// <summary>Returns the center of a cell. Its height is that of the cell's corner, or 0 outside the height map.</summary>
    public Vector3 GetPosition(int x, int z)
    {
        TryGetHeight(x * PixelSize, z * PixelSize, out float height);
        return new(MinX + (x + 0.5f) * PixelSize, height, MinZ + (z + 0.5f) * PixelSize);
    }

    /// <summary>
    /// Returns the center of the nearest free cell within a radius, found in square rings around the position. Returns the
    /// position itself if it is free or if there is no free cell.
    /// </summary>
    public Vector3 GetValidPosition(Vector3 position, float radius)
    {
        if (!IsObstacle(position))
            return position;
        TryGetCell(position, out var center);
        var grid = new GridArea(0, 0, XSize - 1, ZSize - 1);
        int firstRing = Math.Max(grid.ColumnsOutside(center.X), grid.RowsOutside(center.Z)),
            lastRing = Math.Min((int)(radius / PixelSize), firstRing + XSize + ZSize);
        for (int r = Math.Max(firstRing, 1); r <= lastRing; r++)
        {
            // Check the cells of the ring that are on the grid, starting at the corner with the minimum x and z.
            GridArea ring = new GridArea(center.X, center.Z, center.X, center.Z).Expand(r);
            for (int x = Math.Max(ring.MinX, 0); x < ring.MaxX && x < XSize; x++)
                if (IsFree(x, ring.MinZ))
                    return GetPosition(x, ring.MinZ);
            for (int z = Math.Max(ring.MinZ, 0); z < ring.MaxZ && z < ZSize; z++)
                if (IsFree(ring.MaxX, z))
                    return GetPosition(ring.MaxX, z);
            for (int x = Math.Min(ring.MaxX, XSize - 1); x > ring.MinX && x >= 0; x--)
                if (IsFree(x, ring.MaxZ))
                    return GetPosition(x, ring.MaxZ);
            for (int z = Math.Min(ring.MaxZ, ZSize - 1); z > ring.MinZ && z >= 0; z--)
                if (IsFree(ring.MinX, z))
                    return GetPosition(ring.MinX, z);
        }
        return position;
    }

    /// <summary>
    /// Finds the height at a position relative to the corner of the map. Returns false if the position is outside the height map.
    /// </summary>
    bool TryGetHeight(float x, float z, out float height)
    {
        height = 0f;
        if (map.Heights.Length == 0)
            return false;
        x /= map.HeightPixelSize;
        z /= map.HeightPixelSize;
        if (!(x >= 0f && x < map.HeightXSize && z >= 0f && z < map.HeightZSize))
            return false;
        height = map.BaseHeight + map.Heights[(int)x * map.HeightZSize + (int)z];
        return true;
    }
}
