using System.Diagnostics;

namespace Kaldor;

/// <summary>Lets so many bytes a second pass, to all together who ask it.</summary>
sealed class SpeedLimit
{
    /// <summary>How many pieces a second there are, so that the bytes come in an even flow.</summary>
    const int Pieces = 10;

    readonly Lock gate = new();
    double allowance;
    long latest = Stopwatch.GetTimestamp();

    /// <summary>0 sets no limit. A change holds at once, also for those who wait.</summary>
    public long BytesPerSecond
    {
        get => Interlocked.Read(ref field);
        set => Interlocked.Exchange(ref field, Math.Max(0, value));
    }

    /// <summary>How many bytes to ask for at a time.</summary>
    public int PieceOf(int most) => BytesPerSecond is > 0 and var limit ? (int)Math.Clamp(limit / Pieces, 1, most) : most;

    /// <summary>Returns when these bytes, which have arrived, have had their time.</summary>
    public async ValueTask Pass(int bytes, CancellationToken stop)
    {
        for (double wait = Take(bytes); wait > 0; wait = Take(0))
            await Task.Delay(TimeSpan.FromSeconds(Math.Min(wait, 1.0 / Pieces)), stop);
    }

    /// <summary>Answers how many seconds it takes until the next bytes may come.</summary>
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
