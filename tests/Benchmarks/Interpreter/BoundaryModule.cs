using System.Diagnostics;
using Interpreter.Binding;

namespace Benchmarks.Interpreter;

/// <summary>The module with the measured functions. Its bindings are generated, as in all native modules.</summary>
[PyModule("boundary")]
public static partial class BoundaryModule
{
    [Py]
    public static int Add(int a, int b) => a + b;

    /// <summary>Calls a script function repeatedly and returns the average time of a call in nanoseconds.</summary>
    [Py]
    public static double CallBack(PyFunction<int> function, int times)
    {
        long start = Stopwatch.GetTimestamp();
        int result = 0;
        for (int i = 0; i < times; i++)
            result = function.Call(i, 1000);
        double nanoseconds = Stopwatch.GetElapsedTime(start).TotalNanoseconds;
        return result == times - 1 + 1000
            ? nanoseconds / times
            : throw new InvalidOperationException($"The script function returned {result}.");
    }
}

[PyType("boundary.Thing")]
public sealed partial class Thing
{
    double total;

    [Py]
    public Thing(int size) => Size = size;

    [Py]
    public int Size { get; set; }

    [Py]
    public double Move(double distance, string name)
    {
        total += distance;
        return total + name.Length;
    }
}
