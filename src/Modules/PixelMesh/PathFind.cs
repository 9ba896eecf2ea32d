using Engine;
using Modules.PixelMesh.Data;
using Modules.Walking;

namespace Modules.PixelMesh;

/// <summary>
/// Finds paths over the ground: a straight line if no cell blocks it, otherwise a path from cell to cell that is then
/// straightened.
/// </summary>
sealed class PathFind(PixelMeshData data)
{
    readonly GridSearch gridSearch = new(data.XSize, data.ZSize);
    readonly List<Vector3> cellPath = [];

    /// <summary>
    /// Gets or sets the maximum number of cells that a search checks. If the search does not reach its target, the path leads to
    /// the nearest cell found.
    /// </summary>
    public long IterateThreshold { get; set; } = 512;

    /// <summary>Gets the cells of the last search, before straightening.</summary>
    public IReadOnlyList<(int X, int Z)> Cells => gridSearch.Path;

    /// <summary>
    /// Fills <paramref name="path"/> with the start and all further points. If the end cannot be reached, the path leads to the
    /// nearest cell found. The path is empty if no cell is nearer than the start, or if one of the positions is outside the grid.
    /// </summary>
    public void FindPathAStar(Vector3 start, Vector3 end, List<Vector3> path)
    {
        path.Clear();
        if (!data.TryGetCell(start, out var startCell) || !data.TryGetCell(end, out var endCell))
            return;
        cellPath.Clear();
        cellPath.Add(start);
        bool isEndReached = data.IsClear(start, end);
        if (!isEndReached)
        {
            isEndReached = gridSearch.FindPath(
                new Terrain(data),
                startCell,
                new(endCell.X, endCell.Z, endCell.X, endCell.Z),
                IterateThreshold
            );
            if (!isEndReached && gridSearch.Path.Count == 1)
                return;
            foreach (var (x, z) in gridSearch.Path)
                cellPath.Add(data.GetPosition(x, z));
        }
        if (isEndReached)
            cellPath.Add(new(end.x, data.GetHeight(end), end.z));
        RemoveCollinearPoints();
        CopyWithoutDetours(path);
    }

    /// <summary>Removes the points that are on a straight line between their neighbors.</summary>
    void RemoveCollinearPoints()
    {
        int keptCount = 1;
        for (int i = 1; i < cellPath.Count - 1; i++)
        {
            Vector3 directionChange =
                MovementMath.GetDirection(cellPath[i], cellPath[i + 1])
                - MovementMath.GetDirection(cellPath[keptCount - 1], cellPath[i]);
            if (directionChange.sqrMagnitude > MovementMath.PositionTolerance)
                cellPath[keptCount++] = cellPath[i];
        }
        cellPath[keptCount++] = cellPath[^1];
        cellPath.RemoveRange(keptCount, cellPath.Count - keptCount);
    }

    /// <summary>Copies the points to the path, but omits those that are not needed to avoid blocked cells.</summary>
    void CopyWithoutDetours(List<Vector3> path)
    {
        path.Add(cellPath[0]);
        for (int i = 1; i < cellPath.Count - 1; i++)
            if (!data.IsClear(path[^1], cellPath[i + 1]))
                path.Add(cellPath[i]);
        path.Add(cellPath[^1]);
    }

    readonly struct Terrain(PixelMeshData data) : ITerrain
    {
        const int StepCost = 10;

        public static long Cost(int columns, int rows) => StepCost * ((long)columns + rows);

        public bool IsFree(int x, int z) => data.IsFree(x, z);
    }
}
