using Benchmarks.Interpreter;
using Modules.VoskMath;
using Modules.XField;

namespace Benchmarks.Modules;

/// <summary>
/// What a script pays for changing one field, and for changing and flushing one, in a container of 10 and in one of 10,000.
/// </summary>
public sealed class FieldChanges : ScriptBenchmark
{
    public override void Run()
    {
        StartInterpreter(VoskMathModule.Module, XFieldModule.Module);
        foreach (var (what, (few, many)) in Evaluate<Dictionary<string, (double, double)>>("Modules/fields.py", "measure()"))
        {
            Report($"{what}, of 10", few * 1e9, "ns");
            Report($"{what}, of 10,000", many / few, "x", goal: 1.25);
        }
    }
}
