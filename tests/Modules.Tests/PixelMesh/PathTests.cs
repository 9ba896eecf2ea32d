using Engine;
using Modules.PixelMesh;
using Modules.Walking;

namespace Modules.Tests.PixelMesh;

/// <summary>Compares paths and movements on random maps with the results of a simple search.</summary>
public class PathTests
{
    [Fact]
    public void WaysAreTheCheapest()
    {
        int compared = 0;
        for (int seed = 0; seed < 500; seed++)
        {
            var map = new RandomMap(seed);
            var paths = new PathFind(map.Data) { IterateThreshold = int.MaxValue };
            var path = new List<Vector3>();
            for (int i = 0; i < 5; i++)
            {
                var (start, end) = (map.AnyCell(), map.AnyCell());
                Vector3 from = map.Data.GetPosition(start.X, start.Z);
                Vector3 to = map.Data.GetPosition(end.X, end.Z);
                paths.FindPathAStar(from, to, path);
                if (map.Data.IsClear(from, to))
                {
                    Assert.Equal([from, to], path);
                    continue;
                }
                compared++;
                var costs = map.CostsFrom(start);
                var cells = paths.Cells;
                Assert.Equal(start, cells[0]);
                Assert.Equal(costs[cells[^1]], cells.Zip(cells.Skip(1), RandomMap.Cost).Sum());
                Assert.All(cells.Skip(1), cell => Assert.True(map.IsFree(cell.X, cell.Z)));
                // If the end is not reachable, the path leads to the nearest reachable cell.
                Assert.Equal(costs.Keys.Min(cell => RandomMap.Cost(cell, end)), RandomMap.Cost(cells[^1], end));
                if (cells[^1] == end)
                    Assert.Equal(to, path[^1]);
                else if (cells.Count == 1)
                    Assert.Empty(path);
            }
        }
        Assert.True(compared > 1000, $"Only {compared} paths were compared.");
    }

    /// <summary>
    /// Units can follow the straightened path in steps of any length without touching a blocked cell. This includes maps far
    /// from the origin, where rounding errors of positions exceed a short step.
    /// </summary>
    [Fact]
    public void UnitsArriveWithoutEnteringObstacles()
    {
        int arrived = 0;
        const int Near = 400;
        int[] narrow = [1051, 2001, 2590, 2623, 2793, 3011, 3980];
        foreach (int seed in Enumerable.Range(0, Near).Concat(narrow))
        {
            var map = new RandomMap(seed, far: seed < Near ? 0f : 8000f);
            var moves = new MoveSystem(map.Data, new());
            moves.PathFind.IterateThreshold = int.MaxValue;
            for (int i = 0; i < 4; i++)
            {
                var (start, end) = (map.AnyCell(), map.AnyCell());
                if (!map.IsFree(start.X, start.Z) || !map.IsFree(end.X, end.Z) || start == end)
                    continue;
                Vector3 Somewhere((int X, int Z) cell)
                {
                    Vector3 middle = map.Data.GetPosition(cell.X, cell.Z);
                    float half = map.Data.PixelSize * 0.499f;
                    float Off() => (map.Random.Next(-2, 3) / 2f) * half;
                    return new(middle.x + Off(), 0f, middle.z + Off());
                }
                Vector3 target = Somewhere(end);
                float speed = map.Random.NextSingle() * 100f + 0.5f;
                moves.Events.Clear();
                moves.AddUnit(
                    new()
                    {
                        Id = i,
                        Position = Somewhere(start),
                        Speed = speed,
                    },
                    false
                );
                Assert.True(moves.MoveToPosition(i, target, 0f, 0f, 0));
                Unit unit = moves.GetUnit(i)!;
                do
                {
                    moves.Update(33f);
                    Assert.True(moves.Events.Count < 200_000, $"map {seed}, unit {i} does not arrive");
                    Assert.False(map.Data.IsObstacle(unit.Position), $"map {seed}: {unit.Position}");
                } while (unit.State != UnitState.Idle);
                bool reachable = map.CostsFrom(start).ContainsKey(end);
                Assert.True(
                    (moves.Events[^1].Type == MoveType.Arrived) == reachable,
                    $"map {seed}, unit {i}, speed {speed}: {moves.Events[^1]} on the way to {target}"
                );
                arrived += reachable ? 1 : 0;
            }
        }
        Assert.True(arrived > 300, $"Only {arrived} units arrived.");
    }
}
