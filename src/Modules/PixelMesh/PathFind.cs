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
    readonly GridSearch search = new(data.XSize, data.ZSize);
    readonly List<Vector3> rough = [];

    /// <summary>
    /// Gets or sets the maximum number of cells that a search checks. If the search does not reach its target, the path leads to
    /// the nearest cell found.
    /// </summary>
    public long IterateThreshold { get; set; } = 512;

    /// <summary>Gets the cells of the last search, before straightening.</summary>
    public IReadOnlyList<(int X, int Z)> Cells => search.Way;

    /// <summary>
    /// Fills <paramref name="path"/> with the start and all further points. If the end cannot be reached, the path leads to the
    /// nearest cell found. The path is empty if no cell is nearer than the start, or if one of the positions is outside the grid.
    /// </summary>
    public void FindPathAStar(Vector3 start, Vector3 end, List<Vector3> path)
    {
        path.Clear();
        if (!data.TryGetCell(start, out var from) || !data.TryGetCell(end, out var to))
            return;
        rough.Clear();
        rough.Add(start);
        bool found = data.IsClear(start, end);
        if (!found)
        {
            found = search.Run(new Terrain(data), from, new(to.X, to.Z, to.X, to.Z), IterateThreshold);
            if (!found && search.Way.Count == 1)
                return;
            foreach (var (x, z) in search.Way)
                rough.Add(data.GetPosition(x, z));
        }
        if (found)
            rough.Add(new(end.x, data.GetHeight(end), end.z));
        DropPointsOnTheWay();
        DropDetours(path);
    }

    /// <summary>Removes the points that are on a straight line between their neighbors.</summary>
    void DropPointsOnTheWay()
    {
        int kept = 1;
        for (int i = 1; i < rough.Count - 1; i++)
        {
            Vector3 turn = Ground.Towards(rough[i], rough[i + 1]) - Ground.Towards(rough[kept - 1], rough[i]);
            if (turn.sqrMagnitude > Ground.Near)
                rough[kept++] = rough[i];
        }
        rough[kept++] = rough[^1];
        rough.RemoveRange(kept, rough.Count - kept);
    }

    /// <summary>Copies the points to the path, but omits those that are not needed to avoid blocked cells.</summary>
    void DropDetours(List<Vector3> path)
    {
        path.Add(rough[0]);
        for (int i = 1; i < rough.Count - 1; i++)
            if (!data.IsClear(path[^1], rough[i + 1]))
                path.Add(rough[i]);
        path.Add(rough[^1]);
    }

    readonly struct Terrain(PixelMeshData data) : ITerrain
    {
        const int StepCost = 10;

        public static long Cost(int columns, int rows) => StepCost * ((long)columns + rows);

        public bool IsFree(int x, int z) => data.IsFree(x, z);
    }
}
