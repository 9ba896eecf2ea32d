using Benchmarks.Interpreter;
using Modules.Chrono;
using Modules.Dido;

namespace Benchmarks.Modules;

/// <summary>
/// Measures the rate of small messages that are sent to a server and back over one connection, compared to an equivalent script
/// with Python's asyncio. Most of the time is spent in system calls, which are the same on both sides. With one message at a
/// time, each message needs six of them. They take half of asyncio's time, so twice its rate is impossible.
/// </summary>
public sealed class EchoBenchmark : ScriptBenchmark
{
    public override void Run()
    {
        StartInterpreter(ChronoModule.Module, DidoModule.Module);
        Compare("messages, one at a time", "echo.py", "echo", "50_000, 1");
        Compare("messages, 100 in flight", "echo.py", "echo", "200_000, 100");
    }

    /// <summary>Runs a test alternately on both sides and reports the round with the median ratio of the rates.</summary>
    internal static void Compare(string description, string file, string test, string arguments)
    {
        string expression = $"(dido_{test}({arguments}), asyncio_{test}({arguments}))";
        var rounds = Evaluate<List<(double Dido, double Asyncio)>>("Modules/" + file, $"[{expression} for _ in range(6)][1:]");
        var median = rounds.OrderBy(round => round.Dido / round.Asyncio).ElementAt(rounds.Count / 2);
        Report($"{description}, {median.Dido:N0} per second", median.Dido / median.Asyncio, "x asyncio", 1, isMinimum: true);
    }
}
