using Benchmarks.Interpreter;
using Modules.Aoi;
using Modules.VoskMath;

namespace Benchmarks.Modules;

/// <summary>
/// Measures how long a script needs to move 2,000 units on an area-of-interest grid, and to get the changes of visible units.
/// On one map, each unit enters another cell in every tick. On the other map, the units are close together and rarely change
/// their cell.
/// </summary>
public sealed class MovingUnits : ScriptBenchmark
{
    public override void Run()
    {
        StartInterpreter(VoskMathModule.Module, AoiModule.Module);
        var times = Evaluate<Dictionary<string, (double, double, double)>>("Modules/moving_units.py", "measure()");
        foreach (var (map, (moveTime, queryTime, changedUnits)) in times)
        {
            Report($"time to move 2,000 units, {map}", moveTime * 1000, "ms", goal: 2);
            Report($"    time to get the changes for {changedUnits:N0} units", queryTime * 1000, "ms");
        }
    }
}
