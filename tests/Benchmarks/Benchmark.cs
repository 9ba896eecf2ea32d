using System.Diagnostics;
using System.Globalization;
using Engine;
using Engine.Rendering;

namespace Benchmarks;

/// <summary>
/// The base class for benchmarks. All subclasses are found automatically. They print metrics and their goals. A missed goal is
/// not an error, because times depend on the load of the computer.
/// </summary>
public abstract class Benchmark
{
    /// <summary>Gets the argument of ./bench that selects the benchmark.</summary>
    public string Name => GetType().Name;

    public abstract void Run();

    /// <summary>
    /// Returns the median time of a call in nanoseconds, and the number of bytes that a call allocates on this thread. Calls
    /// the body repeatedly before the measurement, until the runtime has optimized the code.
    /// </summary>
    protected static (double Nanoseconds, double Bytes) Measure(Action body, int callsPerRound = 1, int rounds = 15)
    {
        // The runtime recompiles frequently called methods in several stages, each after a delay.
        for (int pass = 0; pass < 4; pass++)
        {
            Thread.Sleep(pass == 0 ? 0 : 150);
            for (int i = 0; i < 3 * callsPerRound; i++)
                body();
        }
        var times = new double[rounds];
        long initialBytes = GC.GetAllocatedBytesForCurrentThread();
        for (int round = 0; round < rounds; round++)
        {
            long start = Stopwatch.GetTimestamp();
            for (int i = 0; i < callsPerRound; i++)
                body();
            times[round] = Stopwatch.GetElapsedTime(start).TotalNanoseconds / callsPerRound;
        }
        double bytes = (GC.GetAllocatedBytesForCurrentThread() - initialBytes) / (double)(rounds * callsPerRound);
        Array.Sort(times);
        return (times[rounds / 2], bytes);
    }

    /// <summary>Returns the duration of a call in seconds.</summary>
    protected static double MeasureSeconds(Action body)
    {
        long start = Stopwatch.GetTimestamp();
        body();
        return Stopwatch.GetElapsedTime(start).TotalSeconds;
    }

    protected static double GetMedian(IEnumerable<double> values) => values.Order().ElementAt(values.Count() / 2);

    /// <summary>Updates the scene and renders all cameras.</summary>
    protected static void DrawFrame()
    {
        Frame.Run(0.016);
        CameraRendering.RenderFrame();
        Device.Present();
    }

    /// <summary>
    /// Prints a metric and, if there is a goal, whether it was met. The goal is the maximum value, or the minimum if
    /// <paramref name="isMinimum"/> is true.
    /// </summary>
    protected static void Report(string metric, double value, string unit, double? goal = null, bool isMinimum = false)
    {
        string verdict =
            goal is not { } g ? ""
            : (isMinimum ? value >= g : value <= g) ? "  ok"
            : "  MISSED";
        string limit = goal is { } limitValue ? $"  (goal {(isMinimum ? ">=" : "<=")} {FormatNumber(limitValue)} {unit})" : "";
        Console.WriteLine($"  {metric}: {FormatNumber(value)} {unit}{limit}{verdict}");
    }

    static string FormatNumber(double value) =>
        value.ToString(
            Math.Abs(value) >= 100 ? "N0"
                : Math.Abs(value) >= 1 ? "0.##"
                : "0.####",
            CultureInfo.InvariantCulture
        );
}
