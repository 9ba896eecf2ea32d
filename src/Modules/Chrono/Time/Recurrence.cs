namespace Modules.Chrono;

/// <summary>Calculates the times at which repeated events are due, in nanoseconds of any clock.</summary>
static class Recurrence
{
    /// <summary>
    /// Returns the start if it is not in the past or if the interval is not positive. Otherwise returns the first time after
    /// <paramref name="now"/> that is a whole number of intervals after the start.
    /// </summary>
    public static long GetFirst(long start, long interval, long now) =>
        start >= now || interval <= 0 ? start : GetNext(start, interval, now);

    /// <summary>
    /// Returns the first time after <paramref name="now"/> that is one or more whole intervals after <paramref name="last"/>.
    /// </summary>
    public static long GetNext(long last, long interval, long now) =>
        Clamp(last + (Int128.Max(0, (Int128)now - last) / interval + 1) * interval);

    /// <summary>
    /// Returns the sum, limited to the range of <see cref="long"/>, so that long durations cannot overflow to a time in the past.
    /// </summary>
    public static long AddClamped(long time, long duration) => Clamp((Int128)time + duration);

    static long Clamp(Int128 time) => (long)Int128.Clamp(time, long.MinValue, long.MaxValue);
}
