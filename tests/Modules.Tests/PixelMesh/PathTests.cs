/*
 * Runs path searches and whole unit movements on maps from RandomMap and checks them against its
 * cost table, GetCosts. One test calls PathFind directly and compares costs and end cells; the
 * other sends orders through a MoveSystem and steps it until the unit is idle. Cells, offsets and
 * speeds are drawn from the map's seeded Random, so adding or reordering a draw changes the cases
 * that follow.
 */
using Engine;
using Modules.PixelMesh;
using Modules.Walking;

namespace Modules.Tests.PixelMesh;

/// <summary>Compares paths and movements on random maps with the results of a simple search.</summary>
public class PathTests
{
    [Fact]
    public void PathsHaveMinimumCost()
    {
        int compared = 0;
        for (int seed = 0; seed < 500; seed++)
        {
            var map = new RandomMap(seed);
            // The limit is lifted so that a search is not cut short before it finds the nearest
            // reachable cell, which the checks below expect.
            var paths = new PathFind(map.Data) { IterateThreshold = int.MaxValue };
            var path = new List<Vector3>();
            for (int i = 0; i < 5; i++)
            {
                var (start, end) = (map.GetRandomCell(), map.GetRandomCell());
                Vector3 from = map.Data.GetPosition(start.X, start.Z);
                Vector3 to = map.Data.GetPosition(end.X, end.Z);
                paths.FindPathAStar(from, to, path);
                if (map.Data.IsClear(from, to))
                {
                    Assert.Equal([from, to], path);
                    continue;
                }
                compared++;
                var costs = map.GetCosts(start);
                var cells = paths.Cells;
                Assert.Equal(start, cells[0]);
                // The lookup also fails if the path ends in a cell that GetCosts did not reach.
                // For a path of one cell the sum is 0, the cost of the start.
                Assert.Equal(costs[cells[^1]], cells.Zip(cells.Skip(1), RandomMap.GetDistanceCost).Sum());
                // The start is left out because a random start may itself be blocked.
                Assert.All(cells.Skip(1), cell => Assert.True(map.IsFree(cell.X, cell.Z)));
                // If the end is not reachable, the path leads to the nearest reachable cell.
                Assert.Equal(
                    costs.Keys.Min(cell => RandomMap.GetDistanceCost(cell, end)),
                    RandomMap.GetDistanceCost(cells[^1], end)
                );
                if (cells[^1] == end)
                    Assert.Equal(to, path[^1]);
                else if (cells.Count == 1)
                    Assert.Empty(path);
            }
        }
        // Up to 2500 pairs are tried, but those with a clear line are not counted, so this keeps
        // the test from passing with few real searches.
        Assert.True(compared > 1000, $"Only {compared} paths were compared.");
    }

    /// <summary>
    /// Units can follow the straightened path in steps of any length without touching a blocked cell. This includes maps far
    /// from the origin, where rounding errors of positions exceed a short step.
    /// </summary>
    [Fact]
    public void UnitsArriveWithoutEnteringObstacles()
    {
        int arrivals = 0;
        const int NearMapCount = 400;
        int[] farMapSeeds = [1051, 2001, 2590, 2623, 2793, 3011, 3980];
        foreach (int seed in Enumerable.Range(0, NearMapCount).Concat(farMapSeeds))
        {
            var map = new RandomMap(seed, originOffset: seed < NearMapCount ? 0f : 8000f);
            var moves = new MoveSystem(map.Data, new());
            moves.PathFind.IterateThreshold = int.MaxValue;
            for (int i = 0; i < 4; i++)
            {
                var (start, end) = (map.GetRandomCell(), map.GetRandomCell());
                if (!map.IsFree(start.X, start.Z) || !map.IsFree(end.X, end.Z) || start == end)
                    continue;
                Vector3 GetRandomPosition((int X, int Z) cell)
                {
                    Vector3 center = map.Data.GetPosition(cell.X, cell.Z);
                    float maxOffset = map.Data.PixelSize * 0.499f;
                    // The factor is -1, -0.5, 0, 0.5 or 1. With a pixel size of 2, a position is
                    // thus at most 0.998 from the center, just inside the edge at 1.
                    float GetRandomOffset() => (map.Random.Next(-2, 3) / 2f) * maxOffset;
                    return new(center.x + GetRandomOffset(), 0f, center.z + GetRandomOffset());
                }
                Vector3 target = GetRandomPosition(end);
                float speed = map.Random.NextSingle() * 100f + 0.5f;
                // The event limit and the check of the last event below must see the events of
                // this order only.
                moves.Events.Clear();
                moves.AddUnit(
                    new()
                    {
                        Id = i,
                        Position = GetRandomPosition(start),
                        Speed = speed,
                    },
                    false
                );
                Assert.True(moves.MoveToPosition(i, target, 0f, 0f, 0));
                Unit unit = moves.GetUnit(i)!;
                do
                {
                    // With speeds from 0.5 to 100.5, a step of 33 ms is about 0.017 to 3.3 units
                    // long, while a cell is 1 to 3 units wide.
                    moves.Update(33f);
                    Assert.True(moves.Events.Count < 200_000, $"map {seed}, unit {i} does not arrive");
                    Assert.False(map.Data.IsObstacle(unit.Position), $"map {seed}: {unit.Position}");
                } while (unit.State != UnitState.Idle);
                // An order to an unreachable end is accepted too, but it must finish with an event
                // other than Arrived.
                bool reachable = map.GetCosts(start).ContainsKey(end);
                Assert.True(
                    (moves.Events[^1].Type == MoveType.Arrived) == reachable,
                    $"map {seed}, unit {i}, speed {speed}: {moves.Events[^1]} on the way to {target}"
                );
                arrivals += reachable ? 1 : 0;
            }
        }
        Assert.True(arrivals > 300, $"Only {arrivals} units arrived.");
    }
}
