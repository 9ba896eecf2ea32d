/*
 * Checks PathFind on 500 small boards with random sizes, unit sizes, disabled tiles and goals. For
 * each board, a plain search first finds the lowest cost of every tile the unit can reach. The
 * path must then consist of legal single steps and cost exactly as much as that search says. The
 * seeds are fixed, so a failing board can be reproduced.
 */
using Modules.TileMesh;
using Modules.Walking;

namespace Modules.Tests.TileMesh;

/// <summary>Compares paths on random boards with the results of Dijkstra's algorithm.</summary>
public class TilePathTests
{
    [Fact]
    public void PathsHaveMinimumCost()
    {
        int reachedGoalCount = 0;
        for (int seed = 0; seed < 500; seed++)
        {
            var random = new System.Random(seed);
            var grid = new Grid(random.Next(1, 25), random.Next(1, 25), 1f, default, 0f);
            var unit = new Unit(new() { GridWidth = random.Next(1, 4), GridHeight = random.Next(1, 4) });
            double disabledFraction = random.NextDouble() * 0.4;
            for (int i = 0; i < grid.Columns * grid.Rows; i++)
                if (random.NextDouble() < disabledFraction)
                    grid.SetDisabled(i % grid.Columns, i / grid.Columns, true);
            // A unit's tile is its lowest corner, so width 3 at column 4 covers columns 4 to 6.
            GridArea GetArea(int x, int z) => new(x, z, x + unit.Width - 1, z + unit.Depth - 1);
            var (startX, startZ) = (random.Next(grid.Columns), random.Next(grid.Rows));
            grid.Occupy(unit, GetArea(startX, startZ));
            var (goalX, goalZ) = (random.Next(grid.Columns), random.Next(grid.Rows));
            GridArea goal = new GridArea(goalX, goalZ, goalX, goalZ).Expand(random.Next(3));

            var costs = new Dictionary<(int X, int Z), int>();
            var queue = new PriorityQueue<(int X, int Z), int>([((startX, startZ), 0)]);
            while (queue.TryDequeue(out var tile, out int cost))
            {
                // A tile can be queued several times; the first removal has the lowest cost, and
                // later ones are skipped.
                if (!costs.TryAdd(tile, cost))
                    continue;
                // A diagonal step costs 14, about 10 times the square root of 2. The step (0, 0)
                // is harmless, since its tile already has a cost.
                for (int x = -1; x <= 1; x++)
                for (int z = -1; z <= 1; z++)
                    if (IsFree(tile.X + x, tile.Z + z))
                        queue.Enqueue((tile.X + x, tile.Z + z), cost + (x == 0 || z == 0 ? 10 : 14));
            }
            bool IsFree(int x, int z) =>
                Enumerable
                    .Range(x, unit.Width)
                    .All(column =>
                        Enumerable.Range(z, unit.Depth).All(row => grid.Contains(column, row) && !grid.IsDisabled(column, row))
                    );

            List<(int X, int Z)> path = [];
            // The nullable cast makes Min return null when no goal tile is reachable.
            int? cheapest = costs.Where(entry => goal.Contains(entry.Key.X, entry.Key.Z)).Min(entry => (int?)entry.Value);
            Assert.Equal(cheapest is not null, new PathFind(grid).FindPath(unit, goal, path));
            var (lastX, lastZ, pathCost) = (startX, startZ, 0);
            foreach (var (x, z) in path)
            {
                var (stepX, stepZ) = (Math.Abs(x - lastX), Math.Abs(z - lastZ));
                Assert.True(Math.Max(stepX, stepZ) == 1 && IsFree(x, z));
                pathCost += stepX + stepZ == 1 ? 10 : 14;
                (lastX, lastZ) = (x, z);
            }
            // Without a reachable goal, the path may still lead somewhere, and must be the
            // cheapest to its last tile.
            Assert.Equal(cheapest ?? costs[(lastX, lastZ)], pathCost);
            reachedGoalCount += cheapest > 0 ? 1 : 0;
        }
        // Guards against boards so blocked that the comparison proves little.
        Assert.True(reachedGoalCount > 100, $"Only {reachedGoalCount} goals were reached.");
    }
}
