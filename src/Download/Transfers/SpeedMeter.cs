using System.Diagnostics;

namespace Kaldor;

/// <summary>
/// Measures the average speed over the last three seconds, which is steady enough to estimate the remaining time.
/// </summary>
sealed class SpeedMeter
{
    const double Seconds = 3;

    readonly Queue<(long Time, long Bytes)> samples = new();

    /// <summary>Adds a measurement of the total number of received bytes, and returns the speed in bytes per second.</summary>
    public double Measure(long bytes)
    {
        long now = Stopwatch.GetTimestamp();
        while (samples.Count > 1 && Stopwatch.GetElapsedTime(samples.Peek().Time, now).TotalSeconds > Seconds)
            samples.Dequeue();
        samples.Enqueue((now, bytes));
        var (time, before) = samples.Peek();
        double passed = Stopwatch.GetElapsedTime(time, now).TotalSeconds;
        return passed > 0 ? (bytes - before) / passed : 0;
    }
}
