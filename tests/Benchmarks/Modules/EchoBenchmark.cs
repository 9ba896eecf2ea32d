using Benchmarks.Interpreter;
using Modules.Chrono;
using Modules.Dido;

namespace Benchmarks.Modules;

/// <summary>
/// Small messages there and back over one connection, beside the same script on Python's own asyncio. Both take turns. Most of
/// the time goes to the system's calls for waiting, sending and receiving, which are the same on both sides. One message at a
/// time they are six for each, and take half of asyncio's time by themselves: twice its rate is out of reach there.
/// </summary>
public sealed class EchoBenchmark : ScriptBenchmark
{
    public override void Run()
    {
        StartInterpreter(ChronoModule.Module, DidoModule.Module);
        Compare("one message at a time", "echo.py", "echo", "50_000, 1");
        Compare("1,000,000 messages, 100 on their way", "echo.py", "echo", "200_000, 100");
    }

    /// <summary>Five rounds of each, and the median of their ratios.</summary>
    internal static void Compare(string what, string file, string test, string arguments)
    {
        string measure = $"(dido_{test}({arguments}), asyncio_{test}({arguments}))";
        var rounds = Evaluate<List<(double Own, double Other)>>("Modules/" + file, $"[{measure} for _ in range(6)][1:]");
        var median = rounds.OrderBy(round => round.Own / round.Other).ElementAt(rounds.Count / 2);
        Report($"{what}, {median.Own:N0} a second", median.Own / median.Other, "x asyncio", 1, atLeast: true);
    }
}
