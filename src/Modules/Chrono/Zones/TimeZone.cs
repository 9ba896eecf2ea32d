using Interpreter.Binding;
using NodaTime;
using NodaTime.TimeZones;

namespace Modules.Chrono;

[PyType("chrono.time_zone", Doc = "A place's time by the rules of the time-zone database: see locate_zone.")]
public sealed partial class TimeZone : Zone
{
    readonly DateTimeZone zone;

    internal TimeZone(DateTimeZone zone) => this.zone = zone;

    public static TimeZone Utc => new(DateTimeZone.Utc);

    public static TimeZone Locate(string name) => new(TimeZoneDatabase.Locate(name));

    public override string Name() => zone.Id;

    internal override ZonePeriod PeriodAt(long systemSeconds) => Period(zone.GetZoneInterval(At(systemSeconds)));

    private protected override (ZonePeriod Early, ZonePeriod Late) PeriodsOf(long localSeconds)
    {
        ZoneLocalMapping mapping = zone.MapLocal(At(localSeconds).InUtc().LocalDateTime);
        return (Period(mapping.EarlyInterval), Period(mapping.LateInterval));
    }

    static Instant At(long seconds) =>
        seconds >= Instant.MinValue.ToUnixTimeSeconds() && seconds <= Instant.MaxValue.ToUnixTimeSeconds()
            ? Instant.FromUnixTimeSeconds(seconds)
            : throw new ArgumentException("Time zones support only the years from -9998 to 9999.");

    static ZonePeriod Period(ZoneInterval interval) =>
        new(
            interval.Name,
            new(interval.WallOffset.Seconds, Unit.Seconds),
            interval.HasEnd ? interval.End.ToUnixTimeSeconds() : long.MaxValue
        );

    [Py("__eq__")]
    public bool IsSameAs(TimeZone other) => zone.Equals(other.zone);

    [Py("__hash__")]
    public override int GetHashCode() => zone.GetHashCode();

    public override bool Equals(object? other) => other is TimeZone known && IsSameAs(known);

    [Py("__repr__")]
    public override string ToString() => Texts.Repr("time_zone", Name());
}

[PyType("chrono.offset_zone", Doc = "A fixed distance from UTC.")]
public sealed partial class OffsetZone : Zone
{
    readonly ZonePeriod always;

    [Py]
    public OffsetZone(AnyDuration offset)
    {
        string name = TimeFormatter.Format("%z", new() { Offset = offset.Value });
        always = new(name, offset.Value, long.MaxValue);
    }

    public override string Name() => always.Abbreviation;

    internal override ZonePeriod PeriodAt(long systemSeconds) => always;

    private protected override (ZonePeriod Early, ZonePeriod Late) PeriodsOf(long localSeconds) => (always, always);

    [Py("__eq__")]
    public bool IsSameAs(OffsetZone other) => always == other.always;

    [Py("__hash__")]
    public override int GetHashCode() => always.GetHashCode();

    public override bool Equals(object? other) => other is OffsetZone zone && IsSameAs(zone);

    [Py("__repr__")]
    public override string ToString() => Texts.Repr("offset_zone", Name());
}
