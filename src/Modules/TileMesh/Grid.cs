using Engine;
using Modules.Walking;

namespace Modules.TileMesh;

/// <summary>The tiles of the board: their positions in the world, whether they are disabled, and the units on them.</summary>
sealed class Grid
{
    sealed class Tile
    {
        public bool IsDisabled;
        public readonly List<Unit> Units = [];
    }

    readonly Tile[] tiles;
    readonly Vector3 origin;
    readonly float sin;
    readonly float cos;

    public Grid(int columns, int rows, float size, Vector3 origin, float angle)
    {
        (Columns, Rows, Size, this.origin) = (columns, rows, size, origin);
        (sin, cos) = MathF.SinCos(angle);
        tiles = new Tile[checked(columns * rows)];
        for (int i = 0; i < tiles.Length; i++)
            tiles[i] = new();
    }

    public int Columns { get; }
    public int Rows { get; }

    /// <summary>Gets the side length of a tile.</summary>
    public float Size { get; }

    Tile TileAt(int x, int z) => tiles[z * Columns + x];

    public bool Contains(int x, int z) => (uint)x < (uint)Columns && (uint)z < (uint)Rows;

    public bool Contains(GridArea area) => Contains(area.MinX, area.MinZ) && Contains(area.MaxX, area.MaxZ);

    /// <summary>Returns the tile at a position. The tile may be outside the board.</summary>
    public (int X, int Z) GetTile(Vector3 position)
    {
        GridArea area = GetTiles(position, 1, 1);
        return (area.MinX, area.MinZ);
    }

    /// <summary>Returns the tiles that an object with a given size occupies at a position.</summary>
    public GridArea GetTiles(Vector3 position, int width, int depth)
    {
        float dx = position.x - origin.x,
            dz = position.z - origin.z;
        int x = (int)((dx * cos - dz * sin) / Size - (width - 1) / 2f),
            z = (int)((dx * sin + dz * cos) / Size - (depth - 1) / 2f);
        return new(x, z, x + width - 1, z + depth - 1);
    }

    /// <summary>Returns the center of an area.</summary>
    public Vector3 GetPosition(GridArea area)
    {
        float x = Size * (area.MinX + area.MaxX + 1) / 2f,
            z = Size * (area.MinZ + area.MaxZ + 1) / 2f;
        return new(origin.x + x * cos + z * sin, origin.y, origin.z + z * cos - x * sin);
    }

    public Vector3 GetPosition(int x, int z) => GetPosition(new GridArea(x, z, x, z));

    public void SetDisabled(int x, int z, bool isDisabled)
    {
        if (Contains(x, z))
            TileAt(x, z).IsDisabled = isDisabled;
    }

    public bool IsDisabled(int x, int z) => TileAt(x, z).IsDisabled;

    public IReadOnlyList<Unit> GetUnits(int x, int z) => Contains(x, z) ? TileAt(x, z).Units : [];

    /// <summary>
    /// Returns whether a unit can stand on an area: all tiles are on the board and enabled, and no other unit blocks them.
    /// Ghosts neither block other units nor are blocked by them. If no unit is given, all units on the area except ghosts block
    /// it.
    /// </summary>
    public bool IsFree(GridArea area, Unit? unit = null)
    {
        if (!Contains(area))
            return false;
        for (int z = area.MinZ; z <= area.MaxZ; z++)
        {
            for (int x = area.MinX; x <= area.MaxX; x++)
            {
                Tile tile = TileAt(x, z);
                if (tile.IsDisabled)
                    return false;
                foreach (Unit other in tile.Units)
                    if (other != unit && !other.IsGhost && unit is not { IsGhost: true })
                        return false;
            }
        }
        return true;
    }

    /// <summary>
    /// Assigns tiles to a unit: those on which it stands and those to which it is moving. Its previous tiles are released.
    /// </summary>
    public void Occupy(Unit unit, GridArea area, GridArea nextArea)
    {
        Release(unit);
        (unit.Tiles, unit.NextTiles) = (area, nextArea);
        SetOccupied(unit, area, isOccupied: true);
        SetOccupied(unit, nextArea, isOccupied: true);
    }

    public void Occupy(Unit unit, GridArea area) => Occupy(unit, area, area);

    public void Release(Unit unit)
    {
        SetOccupied(unit, unit.Tiles, isOccupied: false);
        SetOccupied(unit, unit.NextTiles, isOccupied: false);
    }

    /// <summary>Adds a unit to the tiles of an area or removes it from them. Tiles outside the board are ignored.</summary>
    void SetOccupied(Unit unit, GridArea area, bool isOccupied)
    {
        for (int z = Math.Max(area.MinZ, 0); z <= Math.Min(area.MaxZ, Rows - 1); z++)
        {
            for (int x = Math.Max(area.MinX, 0); x <= Math.Min(area.MaxX, Columns - 1); x++)
            {
                List<Unit> units = TileAt(x, z).Units;
                if (!isOccupied)
                    units.Remove(unit);
                else if (!units.Contains(unit))
                    units.Add(unit);
            }
        }
    }
}
