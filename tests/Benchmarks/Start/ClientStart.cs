using System.Diagnostics;

namespace Benchmarks.Start;

/// <summary>
/// How long a player waits after ./play, from the second start on a machine: until there is a picture at all, and until the village is
/// seen. The quickest of some starts counts, because whatever else the machine does only adds to them.
/// </summary>
sealed class ClientStart : Benchmark
{
    const int Starts = 7;

    public override void Run()
    {
        // The first one may have to build, and leaves behind what the later ones use.
        Measure();
        var starts = Enumerable.Range(0, Starts).Select(_ => Measure()).ToArray();
        Report("the first picture", starts.Min(start => start.Picture), "s", 0.5);
        Report("the village", starts.Min(start => start.Village), "s", 0.8);
    }

    static (double Picture, double Village) Measure()
    {
        string script = Path.Combine(AppContext.BaseDirectory, "Start", "seen.py");
        var start = new ProcessStartInfo("./play", ["--offscreen", "--frames", "5000", "--boot", script])
        {
            RedirectStandardError = true,
        };
        long begin = Stopwatch.GetTimestamp();
        using Process client = Process.Start(start)!;
        var seen = new Dictionary<string, double>();
        while (client.StandardError.ReadLine() is { } line)
            seen.TryAdd(line, Stopwatch.GetElapsedTime(begin).TotalSeconds);
        client.WaitForExit();
        return (seen["A picture is seen."], seen["The village is seen."]);
    }
}
