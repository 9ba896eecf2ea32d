/*
 * Defines the functions and constants that scripts find in the module. Most functions forward to
 * Duration, TimePoint, TimeZoneDatabase or TimeFormatter, with overloads that let one script
 * function accept several types. ClockCast has logic of its own, which relates two clocks by
 * reading both. CompactMode, SetTzdbLocation and ReloadTzdb act on static classes, so their effect
 * is not limited to one value or caller.
 */
using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>
/// The module "chrono": dates, durations, time points and time zones. It follows the conventions of C++'s date library, whose
/// template arguments are ordinary arguments here: <c>floor(point, days)</c>.
/// </summary>
[PyModule("chrono", Doc = "Calendar dates, durations, clocks and time zones.", Naming = PyNaming.SnakeCase)]
public static partial class ChronoModule
{
    [Py]
    public static readonly Unit Nanoseconds = Unit.Nanoseconds,
        Microseconds = Unit.Microseconds,
        Milliseconds = Unit.Milliseconds,
        Seconds = Unit.Seconds,
        Minutes = Unit.Minutes,
        Hours = Unit.Hours,
        Days = Unit.Days,
        Weeks = Unit.Weeks,
        Months = Unit.Months,
        Years = Unit.Years;

    /// <summary>
    /// An alias without a unit names just the clock, whereas the others also fix the unit of the
    /// time points.
    /// </summary>
    [Py]
    public static readonly TimePointAlias SysTime = new(ClockKind.System),
        SysDays = new(ClockKind.System, Unit.Days),
        SysSeconds = new(ClockKind.System, Unit.Seconds),
        SysMicroseconds = new(ClockKind.System, Unit.Microseconds),
        LocalTime = new(ClockKind.Local),
        LocalDays = new(ClockKind.Local, Unit.Days),
        LocalSeconds = new(ClockKind.Local, Unit.Seconds),
        LocalMicroseconds = new(ClockKind.Local, Unit.Microseconds),
        SteadyTime = new(ClockKind.Steady),
        SteadySeconds = new(ClockKind.Steady, Unit.Seconds),
        SteadyMilliseconds = new(ClockKind.Steady, Unit.Milliseconds),
        SteadyNanoseconds = new(ClockKind.Steady, Unit.Nanoseconds);

    /// <summary>
    /// A marker without a value of its own: its type selects the overload, so weekday(1)[last]
    /// creates a WeekdayLast.
    /// </summary>
    [Py]
    public static LastSpec Last => new();

    /// <summary>
    /// Down means towards the lower number, also below zero: -90 minutes become -2 hours here but
    /// -1 hour with Ceil.
    /// </summary>
    [Py(Doc = "Rounds a duration or time point down to a whole number of a unit.")]
    public static Duration Floor(Duration value, Unit unit) => value.ConvertTo(unit, Rounding.Floor);

    [Py]
    public static TimePoint Floor(TimePoint value, Unit unit) => value.ConvertTo(unit, Rounding.Floor);

    [Py(Doc = "Rounds a duration or time point up to a whole number of a unit.")]
    public static Duration Ceil(Duration value, Unit unit) => value.ConvertTo(unit, Rounding.Ceil);

    [Py]
    public static TimePoint Ceil(TimePoint value, Unit unit) => value.ConvertTo(unit, Rounding.Ceil);

    /// <summary>
    /// Both 90 and 150 minutes become 2 hours, because they lie halfway between two hours and 2 is
    /// the even neighbour.
    /// </summary>
    [Py(
        Doc = "Rounds a duration or time point to the nearest whole number of a unit, or to the even one if two are equally near."
    )]
    public static Duration Round(Duration value, Unit unit) => value.ConvertTo(unit, Rounding.Round);

    [Py]
    public static TimePoint Round(TimePoint value, Unit unit) => value.ConvertTo(unit, Rounding.Round);

    [Py(Doc = "Returns the time zone with a name such as 'Europe/Berlin'.")]
    public static TimeZone LocateZone(string name) => TimeZone.Locate(name);

    [Py(Doc = "Returns the time zone of the system.")]
    public static TimeZone CurrentZone() => new(TimeZoneDatabase.Current());

    /// <summary>
    /// Passes no rounding mode to ConvertTo, unlike Floor, Ceil and Round. A caller who depends on
    /// a certain rounding should apply one of these first.
    /// </summary>
    [Py(Doc = "Creates a zoned_time in whole seconds.")]
    public static ZonedTime ZonedSeconds(Zone zone, TimePoint time) => new(zone, time.ConvertTo(Unit.Seconds));

    [Py]
    public static ZonedTime ZonedSeconds(string zoneName, TimePoint time) => new(zoneName, time.ConvertTo(Unit.Seconds));

    /// <summary>
    /// Passes the time on without converting it to seconds, which is the difference from
    /// OffsetSeconds.
    /// </summary>
    [Py(Doc = "Creates a zoned_time with a fixed offset from UTC.")]
    public static ZonedTime OffsetTime(OffsetZone zone, AnyTimePoint time) => new(zone, time);

    [Py(Doc = "Creates an offset_time in whole seconds.")]
    public static ZonedTime OffsetSeconds(OffsetZone zone, TimePoint time) => new(zone, time.ConvertTo(Unit.Seconds));

    [Py(Doc = "Reads the time-zone database from a directory.")]
    public static void SetTzdbLocation(string path) => TimeZoneDatabase.SetLocation(path);

    [Py(Doc = "Reads the time-zone database again from its directory.")]
    public static void ReloadTzdb() => TimeZoneDatabase.Reload();

    /// <param name="point">A time point of the clock <paramref name="source"/>.</param>
    /// <param name="source">
    /// The clock that <paramref name="point"/> belongs to. It can be omitted for the system clock and the steady clock.
    /// </param>
    [Py(Doc = "Converts a time point to another clock.")]
    public static TimePoint ClockCast(TimePoint point, Clock clock, Clock? source = null)
    {
        // New instances can stand in for these two clocks because their readings come from static
        // sources. The other clocks keep a state of their own, such as a shift, so the caller has
        // to pass the instance. This also applies to a MutableSystemClock: its time points have
        // the kind System, and without 'source' they are measured against the real system clock.
        source ??= point.Clock switch
        {
            ClockKind.System => new SystemClock(),
            ClockKind.Steady => new SteadyClock(),
            _ => throw new CastFailed(
                "The argument 'source' is required: the time point belongs to neither the system clock nor the steady clock."
            ),
        };
        // Carries the distance from the present over to the other clock. If the source reads 100 s
        // and the target 5 s, the point 130 s becomes 5 + (130 - 100) = 35 s. The clocks are read
        // one after the other, so repeated calls can give slightly different results.
        return clock.Read() + (point - source.Read());
    }

    /// <summary>
    /// The kind of clock decides which flags work. Points of the system clock and local points have
    /// a date; those of the steady kinds are treated as durations, so %Y throws a FormatException.
    /// </summary>
    [Py(Doc = "Formats a value with flags such as '%Y-%m-%d %H:%M:%S %Z'.")]
    public static string Format(string format, TimePoint value) => TimeFormatter.Format(format, FormatFields.From(value));

    [Py]
    public static string Format(string format, ZonedTime value) => TimeFormatter.Format(format, FormatFields.From(value));

    [Py]
    public static string Format(string format, Duration value) => TimeFormatter.Format(format, FormatFields.From(value));

    /// <summary>
    /// FormatFields.From throws an ArgumentException if the value is not Ok(), before any text is
    /// written.
    /// </summary>
    [Py]
    public static string Format(string format, CalendarValue value) => TimeFormatter.Format(format, FormatFields.From(value));

    /// <summary>
    /// The setting is read whenever a text is created, so it also changes the repr() of values that
    /// already exist.
    /// </summary>
    [Py(Doc = "Sets whether repr() returns only the text of the module's values, without their types.")]
    public static void CompactMode(bool on) => DateTimeText.IsCompact = on;
}
