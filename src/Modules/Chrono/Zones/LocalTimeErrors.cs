using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>A local time that clocks skip when they are put forward.</summary>
[PyType("chrono.nonexistent_local_time")]
public sealed partial class NonexistentLocalTime : Exception
{
    internal NonexistentLocalTime(TimePoint time, ZonePeriod early, ZonePeriod late)
        : base(Describe(time, early, late)) { }

    static string Describe(TimePoint time, ZonePeriod early, ZonePeriod late)
    {
        var change = new Duration(early.End, Unit.Seconds);
        string Local(ZonePeriod period) => $"{new TimePoint(change + period.Offset, ClockKind.Local)} {period.Abbreviation}";
        return $"{time} is in a gap between\n{Local(early)} and\n{Local(late)} which are both equivalent to\n"
            + $"{new TimePoint(change, ClockKind.System)} UTC";
    }
}

/// <summary>A local time that comes twice when clocks are put back.</summary>
[PyType("chrono.ambiguous_local_time")]
public sealed partial class AmbiguousLocalTime : Exception
{
    internal AmbiguousLocalTime(TimePoint time, ZonePeriod early, ZonePeriod late)
        : base($"{time} is ambiguous. It could be\n{Describe(time, early)} or\n{Describe(time, late)}") { }

    static string Describe(TimePoint time, ZonePeriod period) =>
        $"{time} {period.Abbreviation} == {period.ToSystem(time.SinceEpoch)} UTC";
}
