namespace Modules.Chrono;

/// <summary>The times at which something repeats, in nanoseconds of any clock.</summary>
static class DueTimes
{
    /// <summary>The start, or the first time after now that lies whole intervals behind it.</summary>
    public static long Next(long start, long interval, long now) =>
        start >= now || interval <= 0 ? start : After(start, interval, now);

    /// <summary>The first time later than now that lies one or more whole intervals after the last one.</summary>
    public static long After(long last, long interval, long now) => last + (Math.Max(0, now - last) / interval + 1) * interval;
}
