/*
 * Supplies the offset periods that the conversions of Zone work with, from two kinds of source.
 * TimeZone asks a NodaTime zone, normally found by name in TimeZoneDatabase, and translates its
 * intervals into ZonePeriod values. OffsetZone holds one endless period and returns it for every
 * time. Neither type converts times itself: ToLocal and ToSys in the base class call the overrides
 * here.
 */
using Interpreter.Binding;
using NodaTime;
using NodaTime.TimeZones;

namespace Modules.Chrono;

[PyType("chrono.time_zone", Doc = "A time zone of the time-zone database; see locate_zone.")]
public sealed partial class TimeZone : Zone
{
    readonly DateTimeZone zone;

    internal TimeZone(DateTimeZone zone) => this.zone = zone;

    public static TimeZone Utc => new(DateTimeZone.Utc);

    public static TimeZone Locate(string name) => new(TimeZoneDatabase.Locate(name));

    public override string Name() => zone.Id;

    internal override ZonePeriod GetPeriod(long systemSeconds) => ToPeriod(zone.GetZoneInterval(ToInstant(systemSeconds)));

    private protected override (ZonePeriod Early, ZonePeriod Late) GetLocalPeriods(long localSeconds)
    {
        // Reads the local seconds as if they were UTC, only to get the calendar fields that
        // MapLocal expects. MapLocal does not throw for skipped or repeated times, but returns the
        // intervals on both sides of the change.
        ZoneLocalMapping mapping = zone.MapLocal(ToInstant(localSeconds).InUtc().LocalDateTime);
        return (ToPeriod(mapping.EarlyInterval), ToPeriod(mapping.LateInterval));
    }

    static Instant ToInstant(long seconds) =>
        seconds >= Instant.MinValue.ToUnixTimeSeconds() && seconds <= Instant.MaxValue.ToUnixTimeSeconds()
            ? Instant.FromUnixTimeSeconds(seconds)
            : throw new ArgumentException("Time zones support only the years from -9998 to 9999.");

    /// <summary>
    /// WallOffset includes daylight saving: one hour of standard offset plus one hour of saving
    /// gives 7200. HasEnd is checked first because End throws for an interval without end.
    /// </summary>
    static ZonePeriod ToPeriod(ZoneInterval interval) =>
        new(
            interval.Name,
            new(interval.WallOffset.Seconds, Unit.Seconds),
            interval.HasEnd ? interval.End.ToUnixTimeSeconds() : long.MaxValue
        );

    [Py("__eq__")]
    public bool IsSameAs(TimeZone other) => zone.Equals(other.zone);

    [Py("__hash__")]
    public override int GetHashCode() => zone.GetHashCode();

    public override bool Equals(object? other) => other is TimeZone otherZone && IsSameAs(otherZone);

    [Py("__repr__")]
    public override string ToString() => DateTimeText.FormatRepr("time_zone", Name());
}

[PyType("chrono.offset_zone", Doc = "A time zone with a fixed offset from UTC.")]
public sealed partial class OffsetZone : Zone
{
    readonly ZonePeriod period;

    [Py]
    public OffsetZone(AnyDuration offset)
    {
        string name = TimeFormatter.Format("%z", new() { Offset = offset.Value });
        period = new(name, offset.Value, long.MaxValue);
    }

    public override string Name() => period.Abbreviation;

    internal override ZonePeriod GetPeriod(long systemSeconds) => period;

    /// <summary>
    /// The equal pair makes ToSys return before it looks for a gap or at its choose argument.
    /// </summary>
    private protected override (ZonePeriod Early, ZonePeriod Late) GetLocalPeriods(long localSeconds) => (period, period);

    [Py("__eq__")]
    public bool IsSameAs(OffsetZone other) => period == other.period;

    [Py("__hash__")]
    public override int GetHashCode() => period.GetHashCode();

    public override bool Equals(object? other) => other is OffsetZone zone && IsSameAs(zone);

    [Py("__repr__")]
    public override string ToString() => DateTimeText.FormatRepr("offset_zone", Name());
}
