using System.Diagnostics;

namespace Kaldor;

/// <summary>The speed over the last three seconds: steady enough to tell from it how long the rest will take.</summary>
sealed class SpeedMeter
{
    const double Seconds = 3;

    readonly Queue<(long Time, long Bytes)> samples = new();

    /// <summary>Takes in how many bytes have come over the line up to now and answers the bytes a second.</summary>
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
