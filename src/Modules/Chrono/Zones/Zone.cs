using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>The base class for time zones, which convert between the civil time of a place and the system time.</summary>
[PyType("chrono._zone")]
public abstract partial class Zone
{
    [Py(Doc = "Returns the name of the zone.")]
    public abstract string Name();

    [Py(Doc = "Converts a system time to the local time.")]
    public TimePoint ToLocal(AnyTimePoint systemTime)
    {
        Duration time = systemTime.GetTimeSinceEpoch(ClockKind.System);
        return new(time + GetPeriod(ToSeconds(time)).Offset, ClockKind.Local);
    }

    [Py(
        Doc = """
            Converts a local time to the system time. When clocks are put forward or back, some local times are skipped and some
            occur twice: choose selects one of the possible times. Without it, such a local time causes an exception.
            """
    )]
    public TimePoint ToSys(AnyTimePoint localTime, Choose? choose = null)
    {
        Duration time = localTime.GetTimeSinceEpoch(ClockKind.Local);
        var (early, late) = GetLocalPeriods(ToSeconds(time));
        if (early == late)
            return early.ToSystem(time);
        bool isGap = early.End <= ToSeconds(time - early.Offset);
        if (choose is null)
            throw isGap
                ? new NonexistentLocalTime(new(time, ClockKind.Local), early, late)
                : new AmbiguousLocalTime(new(time, ClockKind.Local), early, late);
        if (isGap)
            return new(new(early.End, Unit.Seconds), ClockKind.System);
        return (choose == Choose.Earliest ? early : late).ToSystem(time);
    }

    /// <summary>Returns the period that contains a system time in seconds since 1970.</summary>
    internal abstract ZonePeriod GetPeriod(long systemSeconds);

    /// <summary>
    /// Returns the periods before and after the clock change that skips or repeats a local time. For all other local times, both
    /// are the period that contains the time.
    /// </summary>
    private protected abstract (ZonePeriod Early, ZonePeriod Late) GetLocalPeriods(long localSeconds);

    static long ToSeconds(Duration time) => time.ConvertTo(Unit.Seconds, Rounding.Floor).Count();
}

/// <summary>
/// Specifies which system time to use for a local time that occurs twice. For a skipped local time, both values select the time
/// of the clock change.
/// </summary>
[PyType("chrono.choose")]
public enum Choose
{
    [Py("earliest")]
    Earliest,

    [Py("latest")]
    Latest,
}

/// <summary>A period in which a place has a constant offset from UTC.</summary>
/// <param name="End">
/// The end of the period in seconds since 1970, UTC. It is not part of the period. <see cref="long.MaxValue"/> means that the
/// period has no end.
/// </param>
readonly record struct ZonePeriod(string Abbreviation, Duration Offset, long End)
{
    public TimePoint ToSystem(Duration localTime) => new(localTime - Offset, ClockKind.System);
}
