namespace Modules.Chrono;

/// <summary>The times at which something repeats, in nanoseconds of any clock.</summary>
static class DueTimes
{
    /// <summary>The start, or the first time after now that lies whole intervals behind it.</summary>
    public static long Next(long start, long interval, long now) =>
        start >= now || interval <= 0 ? start : After(start, interval, now);

    /// <summary>The first time later than now that lies one or more whole intervals after the last one.</summary>
    public static long After(long last, long interval, long now) =>
        Fit(last + (Int128.Max(0, (Int128)now - last) / interval + 1) * interval);

    /// <summary>The sum. The longest durations reach to the end of time, not beyond it to its beginning.</summary>
    public static long Later(long time, long span) => Fit((Int128)time + span);

    static long Fit(Int128 time) => (long)Int128.Clamp(time, long.MinValue, long.MaxValue);
}
