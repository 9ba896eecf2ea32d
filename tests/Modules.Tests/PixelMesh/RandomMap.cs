/*
 * Builds a map from a seed and offers a slow but simple reference for path costs. The constructor
 * draws sizes, obstacles and origin from Random, and the tests go on drawing from the same
 * generator, so a seed fixes the whole test case. IsFree reads the cells given to Data, and
 * GetCosts builds on it.
 */
using Modules.PixelMesh.Data;

namespace Modules.Tests.PixelMesh;

/// <summary>A map with random obstacles, and the minimum path costs on it according to Dijkstra's algorithm.</summary>
sealed class RandomMap
{
    readonly PixelMeshDataOrigin origin;

    public RandomMap(int seed, int maxSize = 40, float originOffset = 0f)
    {
        Random = new(seed);
        (XSize, ZSize) = (Random.Next(1, maxSize), Random.Next(1, maxSize));
        // Cells are stored column by column, so (x, z) has the index x * ZSize + z.
        var cells = new byte[XSize * ZSize];
        double obstacleFraction = Random.NextDouble() * 0.5;
        for (int i = 0; i < cells.Length; i++)
            cells[i] = Random.NextDouble() < obstacleFraction ? (byte)Random.Next(1, 256) : (byte)0;
        origin = new()
        {
            OriginX = originOffset + Random.Next(-5000, 5000) / 10f * 3f,
            OriginZ = originOffset + Random.Next(-5000, 5000) / 10f * 3f,
            PixelSize = Random.Next(1, 4),
            XSize = XSize,
            ZSize = ZSize,
            Cells = cells,
            Heights = [],
        };
        Data = new(origin);
    }

    public Random Random { get; }
    public int XSize { get; }
    public int ZSize { get; }
    public PixelMeshData Data { get; }

    public (int X, int Z) GetRandomCell() => (Random.Next(XSize), Random.Next(ZSize));

    /// <summary>
    /// Cells outside the map count as blocked, so callers may pass any coordinates.
    /// </summary>
    public bool IsFree(int x, int z) => x >= 0 && z >= 0 && x < XSize && z < ZSize && origin.Cells[x * ZSize + z] == 0;

    /// <summary>
    /// Returns the minimum path costs from a cell to all reachable cells. A straight step costs 10, a diagonal step 20.
    /// </summary>
    public Dictionary<(int X, int Z), int> GetCosts((int X, int Z) start)
    {
        // The start is entered with cost 0 even if it is blocked, so the result is never empty.
        var costs = new Dictionary<(int, int), int>();
        var queue = new PriorityQueue<(int X, int Z), int>([(start, 0)]);
        while (queue.TryDequeue(out var cell, out int cost))
        {
            // A cell may be queued several times; the first time it leaves the queue its cost is
            // the lowest, and later entries are dropped.
            if (!costs.TryAdd(cell, cost))
                continue;
            for (int x = cell.X - 1; x <= cell.X + 1; x++)
            for (int z = cell.Z - 1; z <= cell.Z + 1; z++)
                if (IsFree(x, z))
                    queue.Enqueue((x, z), cost + GetDistanceCost(cell, (x, z)));
        }
        return costs;
    }

    public static int GetDistanceCost((int X, int Z) a, (int X, int Z) b) => 10 * (Math.Abs(a.X - b.X) + Math.Abs(a.Z - b.Z));
}
