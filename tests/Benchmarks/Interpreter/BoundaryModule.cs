using System.Diagnostics;
using Interpreter.Binding;

namespace Benchmarks.Interpreter;

/// <summary>The measured functions, written like any module, so that the generated code is what is measured.</summary>
[PyModule("boundary")]
public static partial class BoundaryModule
{
    [Py]
    public static int Add(int a, int b) => a + b;

    /// <summary>Calls a script function so many times and returns the nanoseconds of one call.</summary>
    [Py]
    public static double CallBack(PyFunction<int> function, int times)
    {
        long start = Stopwatch.GetTimestamp();
        int result = 0;
        for (int i = 0; i < times; i++)
            result = function.Call(i, 1000);
        double nanoseconds = Stopwatch.GetElapsedTime(start).TotalNanoseconds;
        return result == times - 1 + 1000 ? nanoseconds / times : throw new InvalidOperationException("wrong result");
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
    public double Move(double way, string name)
    {
        total += way;
        return total + name.Length;
    }
}
