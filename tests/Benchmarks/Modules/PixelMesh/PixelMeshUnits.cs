/*
 * Times path searches on a generated map of 1,024 x 1,024 cells, and then the update of units that
 * walk between random positions on it. One generator with a fixed seed supplies the map, the
 * routes, the units and their targets in this order, so an additional random call in an early step
 * changes everything after it. UpdateUnits keeps the load up by sending idle units to new targets
 * before each update.
 */
using Engine;
using Modules.PixelMesh;
using Modules.PixelMesh.Data;
using Modules.Walking;

namespace Benchmarks.Modules.PixelMesh;

/// <summary>Measures path searches on a large map, and 1,000 units that move on it.</summary>
sealed class PixelMeshUnits : Benchmark
{
    const int Size = 1024,
        Units = 1_000;

    public override void Run()
    {
        var random = new System.Random(1);
        var data = new PixelMeshData(CreateMap(random));
        var pathFinder = new PathFind(data);
        var path = new List<Vector3>();
        Vector3 RandomPosition() => data.GetValidPosition(new(random.Next(Size), 0f, random.Next(Size)), Size);

        // From the center to a far corner: the search reaches its limit long before it finds a path.
        var (time, bytes) = Measure(
            () => pathFinder.FindPathAStar(new(512f, 0f, 512f), new(1023f, 0f, 1023f), path),
            callsPerRound: 200
        );
        Report("time of a search that reaches its limit", time / 1e6, "ms", goal: 0.3);
        Report("    managed memory", bytes, "bytes per search", goal: 0);

        // The routes are chosen in advance, so that finding valid positions is not part of the
        // measured time.
        var routes = Enumerable.Range(0, 200).Select(_ => (RandomPosition(), RandomPosition())).ToArray();
        int routeIndex = 0;
        (time, _) = Measure(
            () =>
            {
                // Any 200 calls in a row cover each route once, so all rounds do the same work.
                var (from, to) = routes[routeIndex++ % routes.Length];
                pathFinder.FindPathAStar(from, to, path);
            },
            callsPerRound: routes.Length
        );
        Report("time of a search between random positions", time / 1e6, "ms", goal: 0.3);

        var moveSystem = new MoveSystem(data, new TrackManager());
        for (int i = 0; i < Units; i++)
            moveSystem.AddUnit(
                new UnitConfig
                {
                    Id = i,
                    Position = RandomPosition(),
                    Speed = 5f,
                },
                false
            );
        // This result is discarded: the rounds take the units from their common start to a steady
        // mix of walking and arriving.
        Measure(() => UpdateUnits(moveSystem, RandomPosition), rounds: 200);
        (time, _) = Measure(() => UpdateUnits(moveSystem, RandomPosition), rounds: 500);
        Report($"update time of {Units:N0} moving units, including their searches", time / 1e6, "ms", goal: 3);
    }

    /// <summary>Updates all units. Units that have arrived or are blocked get a new random target.</summary>
    static void UpdateUnits(MoveSystem moveSystem, Func<Vector3> randomPosition)
    {
        // Nothing here reads the events, so they are dropped before they pile up over hundreds of
        // updates.
        moveSystem.Events.Clear();
        foreach (Unit unit in moveSystem.Units)
            if (unit.State == UnitState.Idle)
                moveSystem.MoveToPosition(unit.Id, randomPosition(), 0f, 0f, 0);
        moveSystem.Update(33f);
    }

    static PixelMeshDataOrigin CreateMap(System.Random random)
    {
        var cells = new byte[Size * Size];
        for (int block = 0; block < 6_000; block++)
        {
            // The margin keeps each rectangle on the map: a start of at most 1,011 and a length of
            // at most 11 end at 1,021.
            int x = random.Next(Size - 12),
                z = random.Next(Size - 12),
                width = random.Next(1, 12),
                depth = random.Next(1, 12);
            // Cells with the same x lie next to each other, so a strip along z is filled at once.
            // The strip for x = 2, z = 5 starts at index 2,053. Rectangles may overlap.
            for (int i = 0; i < width; i++)
                cells.AsSpan((x + i) * Size + z, depth).Fill(1);
        }
        return new()
        {
            PixelSize = 1,
            XSize = Size,
            ZSize = Size,
            Cells = cells,
            Heights = [],
        };
    }
}
