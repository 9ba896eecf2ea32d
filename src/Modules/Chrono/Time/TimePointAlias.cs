using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>
/// Creates time points of one clock in one unit: <c>sys_days(date)</c>, <c>steady_seconds(5)</c>. Without a unit, as in
/// <c>sys_time(date)</c>, each value keeps its own unit, and plain numbers count milliseconds.
/// </summary>
[PyType("chrono._time_point_alias")]
public readonly partial struct TimePointAlias
{
    readonly ClockKind clock;
    readonly bool hasUnit;
    readonly Unit unit;

    public TimePointAlias(ClockKind clock) => this.clock = clock;

    public TimePointAlias(ClockKind clock, Unit unit) => (this.clock, this.unit, hasUnit) = (clock, unit, true);

    [Py("__call__")]
    public TimePoint Of(long count) => Of(new Duration(count, hasUnit ? unit : Unit.Milliseconds));

    [Py("__call__")]
    public TimePoint Of(double count) => Of(new Duration(count, hasUnit ? unit : Unit.Milliseconds));

    [Py("__call__")]
    public TimePoint Of(AnyTimePoint value)
    {
        var point = new TimePoint(value.GetTimeSinceEpoch(clock), clock);
        return hasUnit ? point.ConvertTo(unit) : point;
    }

    [Py("__call__")]
    public TimePoint Of(UnsupportedValue value) => default;
}
