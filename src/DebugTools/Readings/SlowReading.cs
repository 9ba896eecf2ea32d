using System.Diagnostics;

namespace VoskEngine;

/// <summary>
/// A figure that takes long to read. The first who asks waits for it; from then on it is read again in the background, at most once a second
/// and only when somebody asks.
/// </summary>
sealed class SlowReading<T>(Func<T> read)
    where T : notnull
{
    readonly Lock reading = new();
    (T Value, long Time)? last;
    bool isBusy;

    public T Value
    {
        get
        {
            lock (reading)
            {
                last ??= (read(), Stopwatch.GetTimestamp());
                if (!isBusy && Stopwatch.GetElapsedTime(last.Value.Time).TotalSeconds >= 1)
                {
                    isBusy = true;
                    Task.Run(Renew);
                }
                return last.Value.Value;
            }
        }
    }

    void Renew()
    {
        try
        {
            var renewed = (read(), Stopwatch.GetTimestamp());
            lock (reading)
                last = renewed;
        }
        finally
        {
            lock (reading)
                isBusy = false;
        }
    }
}
