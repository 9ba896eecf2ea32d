using Benchmarks.Interpreter;
using Modules.Chrono;
using Modules.Dido;
using Modules.XTimer;

namespace Benchmarks.Modules;

/// <summary>
/// Measures timers while many others are pending. The time may grow with the logarithm of the number of timers, but not faster.
/// </summary>
public sealed class TimerBenchmark : ScriptBenchmark
{
    public override void Run()
    {
        StartInterpreter(ChronoModule.Module, DidoModule.Module, XTimerModule.Module);
        foreach (string function in (string[])["xtimers", "loop_timers"])
        {
            double[] times = Evaluate<double[]>(
                "Modules/timers.py",
                $"[sorted({function}(pending, 20_000) for _ in range(7))[3] for pending in (100, 100_000)]"
            );
            // log2(100,000) / log2(100)
            Report($"time of a timer in {function}, 100,000 pending", times[1], "ns");
            Report("    relative to 100 pending", times[1] / times[0], "x", 2.5);
        }
    }
}
