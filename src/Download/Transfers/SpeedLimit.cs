using System.Diagnostics;

namespace Kaldor;

/// <summary>Limits the combined download rate of all transfers that share the instance.</summary>
sealed class SpeedLimit
{
    /// <summary>The number of chunks per second, which ensures a steady flow of data.</summary>
    const int ChunksPerSecond = 10;

    readonly Lock gate = new();
    double allowance;
    long latestUpdate = Stopwatch.GetTimestamp();

    /// <summary>Gets or sets the limit; 0 means no limit. A change applies immediately, also to waiting transfers.</summary>
    public long BytesPerSecond
    {
        get => Interlocked.Read(ref field);
        set => Interlocked.Exchange(ref field, Math.Max(0, value));
    }

    /// <summary>Returns the number of bytes to read at a time.</summary>
    public int GetChunkSize(int maxSize) =>
        BytesPerSecond is > 0 and var limit ? (int)Math.Clamp(limit / ChunksPerSecond, 1, maxSize) : maxSize;

    /// <summary>Waits until the limit permits the bytes that have been received.</summary>
    public async ValueTask Wait(int bytes, CancellationToken cancellationToken)
    {
        for (double seconds = Consume(bytes); seconds > 0; seconds = Consume(0))
            await Task.Delay(TimeSpan.FromSeconds(Math.Min(seconds, 1.0 / ChunksPerSecond)), cancellationToken);
    }

    /// <summary>
    /// Subtracts received bytes from the allowance, and returns the number of seconds until more bytes are permitted.
    /// </summary>
    double Consume(int bytes)
    {
        long limit = BytesPerSecond;
        if (limit == 0)
            return 0;
        lock (gate)
        {
            long now = Stopwatch.GetTimestamp();
            double newAllowance = Stopwatch.GetElapsedTime(latestUpdate, now).TotalSeconds * limit;
            latestUpdate = now;
            allowance = Math.Min(allowance + newAllowance, limit / (double)ChunksPerSecond) - bytes;
            return -allowance / limit;
        }
    }
}
