using Engine;
using Modules.Walking;

namespace Modules.TileMesh;

/// <summary>Finds tiles, by default only those on which a unit could stand. The results are the centers of the tiles.</summary>
static class TileFinder
{
    /// <summary>Returns the tiles within a distance of the tile at a position. Diagonal neighbors have the distance 1.</summary>
    public static GridArea GetAreaAround(Grid grid, Vector3 position, int distance)
    {
        var (x, z) = grid.GetTile(position);
        return new GridArea(x, z, x, z).Expand(distance);
    }

    public static List<Vector3> FindInside(Grid grid, GridArea area, bool onlyFree = true)
    {
        var positions = new List<Vector3>();
        for (int z = Math.Max(area.MinZ, 0); z <= Math.Min(area.MaxZ, grid.Rows - 1); z++)
        for (int x = Math.Max(area.MinX, 0); x <= Math.Min(area.MaxX, grid.Columns - 1); x++)
            if (!onlyFree || grid.IsFree(new(x, z, x, z)))
                positions.Add(grid.GetPosition(x, z));
        return positions;
    }

    public static List<Vector3> FindOutside(Grid grid, GridArea area)
    {
        List<Vector3> positions = FindInside(grid, new(0, 0, grid.Columns - 1, grid.Rows - 1));
        positions.RemoveAll(position => grid.GetTile(position) is var (x, z) && area.Contains(x, z));
        return positions;
    }

    /// <summary>Returns the candidates that are nearest to <paramref name="position"/>, sorted by distance.</summary>
    public static List<Vector3> TakeNearest(this List<Vector3> candidates, Vector3 position, uint maxCount) =>
        [
            .. candidates
                .OrderBy(candidate => MovementMath.Distance(position, candidate))
                .Take((int)Math.Min(maxCount, int.MaxValue)),
        ];
}
