using System.Diagnostics;

namespace Benchmarks.Start;

/// <summary>
/// Measures the time from ./play to the first frame and to the first frame with the village. The first start on a computer is
/// slower and not measured. The results are the shortest times of several starts, because other processes can only slow a start
/// down.
/// </summary>
sealed class ClientStart : Benchmark
{
    const int Starts = 7;

    public override void Run()
    {
        // The first start may have to build the client, and it fills the caches for the others.
        Measure();
        var starts = Enumerable.Range(0, Starts).Select(_ => Measure()).ToArray();
        Report("time to first frame", starts.Min(start => start.FirstFrame), "s", 0.5);
        Report("time to the village", starts.Min(start => start.Village), "s", 0.8);
    }

    static (double FirstFrame, double Village) Measure()
    {
        string script = Path.Combine(AppContext.BaseDirectory, "Start", "first_frames.py");
        var startInfo = new ProcessStartInfo("./play", ["--offscreen", "--frames", "5000", "--boot", script])
        {
            RedirectStandardError = true,
        };
        long startTime = Stopwatch.GetTimestamp();
        using Process client = Process.Start(startInfo)!;
        var lineTimes = new Dictionary<string, double>();
        while (client.StandardError.ReadLine() is { } line)
            lineTimes.TryAdd(line, Stopwatch.GetElapsedTime(startTime).TotalSeconds);
        client.WaitForExit();
        return (lineTimes["First frame shown."], lineTimes["Village shown."]);
    }
}
