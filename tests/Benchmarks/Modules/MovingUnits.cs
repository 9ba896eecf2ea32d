using Benchmarks.Interpreter;
using Interpreter.Binding;
using Modules.Aoi;
using Modules.VoskMath;

namespace Benchmarks.Modules;

/// <summary>
/// What it costs a script to move 2,000 units once a tick on a grid of interest and to ask for whom something has changed. On
/// the one map each unit crosses into another cell every time; on the other they walk in a crowd and cross now and then.
/// </summary>
public sealed class MovingUnits : Benchmark
{
    const string Script = """
        import random, time
        from vosk_aoi import *
        from vosk_math import Vector3

        def run(size, cell, step, ticks=200, units=2000):
            r = random.Random(1)
            aoi = AOI(size, size, cell)
            places = []
            for id in range(units):
                config = UnitConfig()
                config.id, config.mask, config.interest_mask = id, 1, 1
                at = r.uniform(step, size - step), r.uniform(step, size - step)
                config.position = Vector3(at[0], 0, at[1])
                AddUnit(aoi, config)
                places.append((id, Vector3(at[0] + step, 0, at[1]), config.position))
            times = []
            for tick in range(ticks):
                start = time.perf_counter()
                if tick % 2:
                    for id, there, back in places:
                        UpdateUnitPosition(aoi, id, back)
                else:
                    for id, there, back in places:
                        UpdateUnitPosition(aoi, id, there)
                moved = time.perf_counter()
                changed = GetAOIUpdateList(aoi)
                for id in changed:
                    GetUnitAOIInfo(aoi, id)
                times.append((moved - start, time.perf_counter() - moved, len(changed)))
            return [sorted(column)[ticks // 2] for column in zip(*times)]

        for round in range(2):
            scattered = run(size=2000, cell=10, step=10)
            crowded = run(size=200, cell=10, step=.5)
            time.sleep(.3)    # for the compiler
        """;

    public override string Name => "aoi";

    public override void Run()
    {
        using PyObject names = Scripts.Run(Script, VoskMathModule.Module, AoiModule.Module);
        Show("200 x 200 cells, all cross", names.CallMethod<List<double>>("get", "scattered"));
        Show("20 x 20 cells, a crowd", names.CallMethod<List<double>>("get", "crowded"));
    }

    static void Show(string map, List<double> times)
    {
        Report($"{map}: 2,000 moves", times[0] * 1000, "ms", goal: 2);
        Report($"{map}: asking what changed for {times[2]:N0} units", times[1] * 1000, "ms");
    }
}
