using System.Diagnostics;
using Engine;
using ScriptHost;

[assembly: BindsScriptApi]

namespace Exported;

/// <summary>
/// An exported class with the functions that <see cref="Benchmarks.Interpreter.BoundaryBenchmark"/> measures.
/// </summary>
[ScriptApi]
public sealed class Thing(int size)
{
    double total;

    public int size { get; set; } = size;

    public static int Add(int a, int b) => a + b;

    public double Move(double distance, string name)
    {
        total += distance;
        return total + name.Length;
    }

    /// <summary>Calls a script function repeatedly and returns the average time of a call in nanoseconds.</summary>
    public static double CallBack(Func<int, int, int> function, int times)
    {
        long start = Stopwatch.GetTimestamp();
        int result = 0;
        for (int i = 0; i < times; i++)
            result = function(i, 1000);
        double nanoseconds = Stopwatch.GetElapsedTime(start).TotalNanoseconds;
        return result == times - 1 + 1000
            ? nanoseconds / times
            : throw new InvalidOperationException($"The script function returned {result}.");
    }
}
