using System.Runtime.CompilerServices;
using ScriptHost;

namespace Benchmarks.ScriptHost;

/// <summary>Measures how much time a method needs to check whether a script has replaced it.</summary>
public sealed class HotFixBenchmark : Benchmark
{
    const int Calls = 10_000_000;

    int sum;

    public override void Run()
    {
        double plain = Measure(() =>
        {
            for (int i = 0; i < Calls; i++)
                Plain(i, this);
        }).Nanoseconds;
        double hooked = Measure(() =>
        {
            for (int i = 0; i < Calls; i++)
                Hooked(i, this);
        }).Nanoseconds;
        Report("time of a call", plain / Calls, "ns");
        Report("    additional time of a replaceable method", (hooked - plain) / Calls, "ns", 1);
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    void Plain(int number, object _) => sum += number;

    [MethodImpl(MethodImplOptions.NoInlining)]
    void Hooked(int number, object other)
    {
        if (HotFix.Replaces(902, this, number, other))
            return;
        sum += number;
    }
}
