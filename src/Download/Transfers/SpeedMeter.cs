using System.Diagnostics;

namespace Kaldor;

/// <summary>
/// Measures the average speed over the last three seconds, which is steady enough to estimate the remaining time.
/// </summary>
sealed class SpeedMeter
{
    const double WindowSeconds = 3;

    readonly Queue<(long Time, long Bytes)> samples = new();

    /// <summary>Adds a measurement of the total number of received bytes, and returns the speed in bytes per second.</summary>
    public double Measure(long totalBytes)
    {
        long now = Stopwatch.GetTimestamp();
        while (samples.Count > 1 && Stopwatch.GetElapsedTime(samples.Peek().Time, now).TotalSeconds > WindowSeconds)
            samples.Dequeue();
        samples.Enqueue((now, totalBytes));
        var (oldestTime, oldestBytes) = samples.Peek();
        double elapsedSeconds = Stopwatch.GetElapsedTime(oldestTime, now).TotalSeconds;
        return elapsedSeconds > 0 ? (totalBytes - oldestBytes) / elapsedSeconds : 0;
    }
}
