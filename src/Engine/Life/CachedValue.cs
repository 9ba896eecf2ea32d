namespace Engine;

/// <summary>
/// Caches a value that takes long to read. If the value is older than a second when it is requested, it is refreshed in the
/// background. A caller only waits for the first value, or if the cached value is older than a minute.
/// </summary>
public sealed class CachedValue<T>(Func<T> read, TimeProvider? clock = null)
    where T : notnull
{
    static readonly TimeSpan refreshInterval = TimeSpan.FromSeconds(1);
    static readonly TimeSpan maxAge = TimeSpan.FromMinutes(1);

    readonly TimeProvider clock = clock ?? TimeProvider.System;
    readonly Lock valueLock = new();
    (T Value, long Time)? last;
    bool isRefreshing;

    public T Value
    {
        get
        {
            lock (valueLock)
            {
                if (last is not { } cached || clock.GetElapsedTime(cached.Time) > maxAge)
                    last = cached = Read();
                else if (!isRefreshing && clock.GetElapsedTime(cached.Time) >= refreshInterval)
                {
                    isRefreshing = true;
                    Task.Run(Refresh);
                }
                return cached.Value;
            }
        }
    }

    (T, long) Read() => (read(), clock.GetTimestamp());

    void Refresh()
    {
        try
        {
            var refreshed = Read();
            lock (valueLock)
                last = refreshed;
        }
        finally
        {
            lock (valueLock)
                isRefreshing = false;
        }
    }
}
