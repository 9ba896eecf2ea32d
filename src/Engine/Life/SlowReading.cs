namespace Engine;

/// <summary>
/// Caches a value that takes long to read. The value is refreshed in the background when it is older than a second. A caller only
/// waits for the first value, or if the cached value is older than a minute.
/// </summary>
public sealed class SlowReading<T>(Func<T> read, TimeProvider? clock = null)
    where T : notnull
{
    static readonly TimeSpan pause = TimeSpan.FromSeconds(1);
    static readonly TimeSpan oldest = TimeSpan.FromMinutes(1);

    readonly TimeProvider clock = clock ?? TimeProvider.System;
    readonly Lock reading = new();
    (T Value, long Time)? last;
    bool isBusy;

    public T Value
    {
        get
        {
            lock (reading)
            {
                if (last is not { } known || clock.GetElapsedTime(known.Time) > oldest)
                    last = known = Read();
                else if (!isBusy && clock.GetElapsedTime(known.Time) >= pause)
                {
                    isBusy = true;
                    Task.Run(Renew);
                }
                return known.Value;
            }
        }
    }

    (T, long) Read() => (read(), clock.GetTimestamp());

    void Renew()
    {
        try
        {
            var renewed = Read();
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
