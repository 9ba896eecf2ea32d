using Modules.Walking;

namespace Modules.TileMesh;

/// <summary>Finds ways from tile to tile for units of any size.</summary>
sealed class PathFind(Grid grid)
{
    readonly GridSearch search = new(grid.Columns, grid.Rows);

    /// <summary>
    /// Looks for the cheapest way to an area. A unit's tiles are named by the one with the least x and z, on the way and in the
    /// area.
    /// </summary>
    /// <param name="way">Receives the tiles after the first. Out of reach of the area it leads to the nearest place found.</param>
    /// <returns>Whether it leads there.</returns>
    public bool Find(Unit unit, GridArea area, List<(int X, int Z)> way)
    {
        way.Clear();
        var (x, z) = (unit.NextTiles.MinX, unit.NextTiles.MinZ);
        if (!grid.Contains(x, z))
            return false;
        bool found = search.Run(new Terrain(grid, unit), (x, z), area, long.MaxValue);
        way.AddRange(search.Way);
        way.RemoveAt(0);
        return found;
    }

    readonly struct Terrain(Grid grid, Unit unit) : ITerrain
    {
        public static long Cost(int columns, int rows) => 14 * Math.Min(columns, rows) + 10 * Math.Abs(columns - rows);

        public bool IsFree(int x, int z) => grid.IsFree(new(x, z, x + unit.Width - 1, z + unit.Depth - 1), unit);
    }
}
