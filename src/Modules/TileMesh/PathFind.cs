using Modules.Walking;

namespace Modules.TileMesh;

/// <summary>Finds paths from tile to tile for units of any size.</summary>
sealed class PathFind(Grid grid)
{
    readonly GridSearch gridSearch = new(grid.Columns, grid.Rows);

    /// <summary>
    /// Finds the cheapest path to an area. The position of a unit is that of its tile with the minimum x and z.
    /// </summary>
    /// <param name="path">
    /// Receives the tiles after the first one. If the area cannot be reached, the path leads to the nearest tile found.
    /// </param>
    /// <returns>Whether the path leads to the area.</returns>
    public bool FindPath(Unit unit, GridArea area, List<(int X, int Z)> path)
    {
        path.Clear();
        var (x, z) = (unit.NextTiles.MinX, unit.NextTiles.MinZ);
        if (!grid.Contains(x, z))
            return false;
        bool isAreaReached = gridSearch.FindPath(new Terrain(grid, unit), (x, z), area, long.MaxValue);
        path.AddRange(gridSearch.Path);
        path.RemoveAt(0);
        return isAreaReached;
    }

    readonly struct Terrain(Grid grid, Unit unit) : ITerrain
    {
        public static long Cost(int columns, int rows) => 14 * Math.Min(columns, rows) + 10 * Math.Abs(columns - rows);

        public bool IsFree(int x, int z) => grid.IsFree(new(x, z, x + unit.Width - 1, z + unit.Depth - 1), unit);
    }
}
