using System.Diagnostics;
using Engine;
using ScriptHost;

[assembly: BindsScriptApi]

namespace Exported;

/// <summary>The functions of the boundary benchmark as an exported class has them.</summary>
[ScriptApi]
public sealed class Thing(int size)
{
    double total;

    public int size { get; set; } = size;

    public static int Add(int a, int b) => a + b;

    public double Move(double way, string name)
    {
        total += way;
        return total + name.Length;
    }

    /// <summary>Calls a script function so many times and returns the nanoseconds of one call.</summary>
    public static double CallBack(Func<int, int, int> function, int times)
    {
        long start = Stopwatch.GetTimestamp();
        int result = 0;
        for (int i = 0; i < times; i++)
            result = function(i, 1000);
        double nanoseconds = Stopwatch.GetElapsedTime(start).TotalNanoseconds;
        return result == times - 1 + 1000 ? nanoseconds / times : throw new InvalidOperationException("wrong result");
    }
}
