using System.Diagnostics;
using System.Globalization;
using Engine;
using Engine.Rendering;

namespace Benchmarks;

/// <summary>
/// One measured thing. A subclass is found by itself; it reports figures beside the goal they are held to and never
/// fails on a time, because a busy machine is no fault of the code.
/// </summary>
public abstract class Benchmark
{
    /// <summary>What to type after ./bench to run this one alone.</summary>
    public string Name => GetType().Name;

    public abstract void Run();

    /// <summary>
    /// The median time of one call in nanoseconds, and the bytes that one call allocates on this thread. The body is
    /// warmed up first, so that the compiled code has settled.
    /// </summary>
    protected static (double Nanoseconds, double Bytes) Measure(Action body, int callsPerRound = 1, int rounds = 15)
    {
        // The runtime compiles what is called often more than once, a little later each time.
        for (int turn = 0; turn < 4; turn++)
        {
            Thread.Sleep(turn == 0 ? 0 : 150);
            for (int i = 0; i < 3 * callsPerRound; i++)
                body();
        }
        var times = new double[rounds];
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int round = 0; round < rounds; round++)
        {
            long start = Stopwatch.GetTimestamp();
            for (int i = 0; i < callsPerRound; i++)
                body();
            times[round] = Stopwatch.GetElapsedTime(start).TotalNanoseconds / callsPerRound;
        }
        double bytes = (GC.GetAllocatedBytesForCurrentThread() - before) / (double)(rounds * callsPerRound);
        Array.Sort(times);
        return (times[rounds / 2], bytes);
    }

    /// <summary>What one call takes, in seconds.</summary>
    protected static double TimeOf(Action body)
    {
        long start = Stopwatch.GetTimestamp();
        body();
        return Stopwatch.GetElapsedTime(start).TotalSeconds;
    }

    protected static double Median(IEnumerable<double> values) => values.Order().ElementAt(values.Count() / 2);

    /// <summary>A frame of the scene, and what its cameras see.</summary>
    protected static void DrawFrame()
    {
        Frame.Run(0.016);
        CameraRendering.RenderFrame();
        Device.Present();
    }

    /// <summary>Prints one figure and, where there is one, the most (or with <paramref name="atLeast"/> the least) it should be.</summary>
    protected static void Report(string what, double value, string unit, double? goal = null, bool atLeast = false)
    {
        string held =
            goal is not { } g ? ""
            : (atLeast ? value >= g : value <= g) ? "  ok"
            : "  MISSED";
        string limit = goal is { } limitValue ? $"  (goal {(atLeast ? ">=" : "<=")} {Number(limitValue)} {unit})" : "";
        Console.WriteLine($"  {what}: {Number(value)} {unit}{limit}{held}");
    }

    static string Number(double value) =>
        value.ToString(
            Math.Abs(value) >= 100 ? "N0"
                : Math.Abs(value) >= 1 ? "0.##"
                : "0.####",
            CultureInfo.InvariantCulture
        );
}
