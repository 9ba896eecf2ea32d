using Benchmarks.Interpreter;
using Modules.Chrono;
using Modules.Dido;
using Modules.XTimer;

namespace Benchmarks.Modules;

/// <summary>Timers among many others: the cost may grow with the logarithm of their number, no faster.</summary>
public sealed class TimerBenchmark : ScriptBenchmark
{
    public override void Run()
    {
        StartInterpreter(ChronoModule.Module, DidoModule.Module, XTimerModule.Module);
        foreach (string kind in (string[])["xtimers", "loop_timers"])
        {
            double[] times = Evaluate<double[]>(
                "Modules/timers.py",
                $"[sorted({kind}(pending, 20_000) for _ in range(7))[3] for pending in (100, 100_000)]"
            );
            // log2(100,000) / log2(100)
            Report($"{kind}, {times[1]:N0} ns each among 100,000", times[1] / times[0], "x among 100", 2.5);
        }
    }
}
