using System.Diagnostics;

namespace Kaldor;

/// <summary>Limits the combined download rate of all transfers that share the instance.</summary>
sealed class SpeedLimit
{
    /// <summary>The number of chunks per second, which ensures a steady flow of data.</summary>
    const int Pieces = 10;

    readonly Lock gate = new();
    double allowance;
    long latest = Stopwatch.GetTimestamp();

    /// <summary>Gets or sets the limit; 0 means no limit. A change applies immediately, also to waiting transfers.</summary>
    public long BytesPerSecond
    {
        get => Interlocked.Read(ref field);
        set => Interlocked.Exchange(ref field, Math.Max(0, value));
    }

    /// <summary>Returns the number of bytes to read at a time.</summary>
    public int PieceOf(int most) => BytesPerSecond is > 0 and var limit ? (int)Math.Clamp(limit / Pieces, 1, most) : most;

    /// <summary>Waits until the limit permits the bytes that have been received.</summary>
    public async ValueTask Pass(int bytes, CancellationToken stop)
    {
        for (double wait = Take(bytes); wait > 0; wait = Take(0))
            await Task.Delay(TimeSpan.FromSeconds(Math.Min(wait, 1.0 / Pieces)), stop);
    }

    /// <summary>
    /// Subtracts received bytes from the allowance, and returns the number of seconds until more bytes are permitted.
    /// </summary>
    double Take(int bytes)
    {
        long limit = BytesPerSecond;
        if (limit == 0)
            return 0;
        lock (gate)
        {
            long now = Stopwatch.GetTimestamp();
            double gained = Stopwatch.GetElapsedTime(latest, now).TotalSeconds * limit;
            latest = now;
            allowance = Math.Min(allowance + gained, limit / (double)Pieces) - bytes;
            return -allowance / limit;
        }
    }
}
