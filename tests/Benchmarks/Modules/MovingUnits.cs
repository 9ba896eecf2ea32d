using Benchmarks.Interpreter;
using Modules.Aoi;
using Modules.VoskMath;

namespace Benchmarks.Modules;

/// <summary>
/// What it costs a script to move 2,000 units once a tick on a grid of interest, and to ask for whom something has changed. On
/// the one map each unit crosses into another cell every time; on the other they walk in a crowd and cross now and then.
/// </summary>
public sealed class MovingUnits : ScriptBenchmark
{
    public override void Run()
    {
        StartInterpreter(VoskMathModule.Module, AoiModule.Module);
        var times = Evaluate<Dictionary<string, (double, double, double)>>("Modules/moving_units.py", "measure()");
        foreach (var (map, (moves, asking, changed)) in times)
        {
            Report($"{map}: 2,000 moves", moves * 1000, "ms", goal: 2);
            Report($"{map}: asking what changed for {changed:N0} units", asking * 1000, "ms");
        }
    }
}
