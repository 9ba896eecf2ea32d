/*
 * Pairs a zone with a point in time that is stored only as system time. The constructors lead to
 * the one that takes a zone, a time and a choice, which converts a local time once through the
 * zone. Local time, abbreviation and offset are not stored, but computed from the zone when asked
 * for.
 */
using Interpreter.Binding;

namespace Modules.Chrono;

[PyType("chrono.zoned_time", Doc = "A system time with a time zone.")]
public sealed partial class ZonedTime
{
    readonly Zone zone;
    readonly Duration systemTime;

    [Py]
    public ZonedTime()
        : this(default(TimePoint)) { }

    [Py]
    public ZonedTime(AnyTimePoint time)
        : this(TimeZone.Utc, time) { }

    [Py]
    public ZonedTime(Zone? zone)
        : this(zone, default(TimePoint)) { }

    [Py]
    public ZonedTime(string zoneName)
        : this(TimeZone.Locate(zoneName)) { }

    /// <param name="time">A system time, or a local time of the zone.</param>
    /// <param name="choose">See <see cref="Zone.ToSys"/>.</param>
    [Py]
    public ZonedTime(Zone? zone, AnyTimePoint time, Choose? choose = null)
    {
        // The null check must come first, because the next statement calls the zone.
        this.zone = zone ?? throw new InvalidOperationException("zoned_time constructed with a time zone pointer == nullptr");
        // With an offset of +1 hour, local 12:00 is stored as 11:00. A skipped or repeated local
        // time throws here unless choose is given; for other clocks choose has no effect.
        systemTime =
            time.Clock == ClockKind.Local ? zone.ToSys(time, choose).SinceEpoch : time.GetTimeSinceEpoch(ClockKind.System);
    }

    [Py]
    public ZonedTime(string zoneName, AnyTimePoint time, Choose? choose = null)
        : this(TimeZone.Locate(zoneName), time, choose) { }

    /// <summary>Creates the same point in time in another zone.</summary>
    [Py]
    public ZonedTime(Zone? zone, ZonedTime time)
        : this(zone, time.GetSysTime()) { }

    [Py]
    public ZonedTime(string zoneName, ZonedTime time)
        : this(TimeZone.Locate(zoneName), time) { }

    /// <summary>
    /// Rounding down matters before 1970: if a period ends at -10, the time -10.5 gives -11 and
    /// stays inside it, while truncation would give -10, the next period.
    /// </summary>
    internal ZonePeriod Period => zone.GetPeriod(systemTime.ConvertTo(Unit.Seconds, Rounding.Floor).Count());

    [Py]
    public string ZoneName => zone.Name();

    /// <summary>Gets the type of the zone: time_zone or offset_zone.</summary>
    [Py]
    public Type ZoneType => zone.GetType();

    [Py(Doc = "Returns the time zone.")]
    public Zone GetTimeZone() => zone;

    [Py(Doc = "Returns the time as a time point of the system clock.")]
    public TimePoint GetSysTime() => new(systemTime, ClockKind.System);

    [Py(Doc = "Returns the local time in the zone.")]
    public TimePoint GetLocalTime() => zone.ToLocal(GetSysTime());

    [Py("__eq__")]
    public bool IsEqualTo(ZonedTime other) => systemTime == other.systemTime && zone.Equals(other.zone);

    public override bool Equals(object? other) => other is ZonedTime time && IsEqualTo(time);

    /// <summary>
    /// Equal values have equal system times, so leaving out the zone keeps the hash consistent with
    /// equality. The same instant in two zones merely collides.
    /// </summary>
    [Py("__hash__")]
    public override int GetHashCode() => systemTime.GetHashCode();

    [Py("__str__")]
    public override string ToString() => TimeFormatter.Format("%F %T %Z", FormatFields.From(this));

    [Py("__repr__")]
    string ToRepr() => DateTimeText.FormatRepr("zoned_time", ToString());
}
