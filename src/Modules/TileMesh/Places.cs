using Engine;
using Modules.Walking;

namespace Modules.TileMesh;

/// <summary>Finds tiles on which a unit could stand. The results are the centers of the tiles.</summary>
static class Places
{
    /// <summary>Returns the tiles within a distance of the tile at a position. Diagonal neighbors have the distance 1.</summary>
    public static GridArea Around(Grid grid, Vector3 position, int distance)
    {
        var (x, z) = grid.GetTile(position);
        return new GridArea(x, z, x, z).Grow(distance);
    }

    public static List<Vector3> Inside(Grid grid, GridArea area, bool onlyFree = true)
    {
        var found = new List<Vector3>();
        for (int z = Math.Max(area.MinZ, 0); z <= Math.Min(area.MaxZ, grid.Rows - 1); z++)
        for (int x = Math.Max(area.MinX, 0); x <= Math.Min(area.MaxX, grid.Columns - 1); x++)
            if (!onlyFree || grid.IsFree(new(x, z, x, z)))
                found.Add(grid.GetPosition(x, z));
        return found;
    }

    public static List<Vector3> Outside(Grid grid, GridArea area)
    {
        List<Vector3> found = Inside(grid, new(0, 0, grid.Columns - 1, grid.Rows - 1));
        found.RemoveAll(place => grid.GetTile(place) is var (x, z) && area.Contains(x, z));
        return found;
    }

    /// <summary>Returns the positions that are nearest to a given one, up to a maximum number, sorted by distance.</summary>
    public static List<Vector3> Nearest(this List<Vector3> places, Vector3 position, uint count) =>
        [.. places.OrderBy(place => Ground.Distance(position, place)).Take((int)Math.Min(count, int.MaxValue))];
}
