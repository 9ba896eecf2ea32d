/*
 * Runs the same loop over two methods with equal signatures and bodies, one of which first asks
 * HotFix.Replaces, so that the difference of the two times divided by the calls is the cost of
 * that check.
 */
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
        double plainTime = Measure(() =>
        {
            for (int i = 0; i < Calls; i++)
                RunMethod(i, this);
        }).Nanoseconds;
        double replaceableTime = Measure(() =>
        {
            for (int i = 0; i < Calls; i++)
                RunReplaceableMethod(i, this);
        }).Nanoseconds;
        Report("time of a call", plainTime / Calls, "ns");
        Report("    additional time of a replaceable method", (replaceableTime - plainTime) / Calls, "ns", 1);
    }

    /// <summary>
    /// If the runtime inlined this method, the loop would no longer contain a call and the
    /// comparison would be skewed.
    /// </summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    void RunMethod(int value, object _) => sum += value;

    [MethodImpl(MethodImplOptions.NoInlining)]
    void RunReplaceableMethod(int value, object other)
    {
        if (HotFix.Replaces(902, this, value, other))
            return;
        sum += value;
    }
}
