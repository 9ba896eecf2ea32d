using Benchmarks.Interpreter;
using Modules.VoskMath;
using Modules.XField;

namespace Benchmarks.Modules;

/// <summary>
/// Measures how long a script needs to change a field, with and without flushing, in containers with 10 and 10,000 entries. The
/// time must not depend on the size.
/// </summary>
public sealed class FieldChanges : ScriptBenchmark
{
    public override void Run()
    {
        StartInterpreter(VoskMathModule.Module, XFieldModule.Module);
        foreach (
            var (change, (smallTime, largeTime)) in Evaluate<Dictionary<string, (double, double)>>(
                "Modules/fields.py",
                "measure()"
            )
        )
        {
            Report($"time to change {change}, 10 entries", smallTime * 1e9, "ns");
            Report("    10,000 entries, relative to 10", largeTime / smallTime, "x", goal: 1.25);
        }
    }
}
