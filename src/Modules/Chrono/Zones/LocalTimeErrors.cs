using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>The exception that is thrown for a local time that does not exist because the clocks are put forward.</summary>
[PyType("chrono.nonexistent_local_time")]
public sealed partial class NonexistentLocalTime : Exception
{
    internal NonexistentLocalTime(TimePoint time, ZonePeriod early, ZonePeriod late)
        : base(Describe(time, early, late)) { }

    static string Describe(TimePoint time, ZonePeriod early, ZonePeriod late)
    {
        var changeTime = new Duration(early.End, Unit.Seconds);
        string DescribeLocalTime(ZonePeriod period) =>
            $"{new TimePoint(changeTime + period.Offset, ClockKind.Local)} {period.Abbreviation}";
        return $"{time} is in a gap between\n{DescribeLocalTime(early)} and\n{DescribeLocalTime(late)} which are both equivalent to\n"
            + $"{new TimePoint(changeTime, ClockKind.System)} UTC";
    }
}

/// <summary>The exception that is thrown for a local time that occurs twice because the clocks are put back.</summary>
[PyType("chrono.ambiguous_local_time")]
public sealed partial class AmbiguousLocalTime : Exception
{
    internal AmbiguousLocalTime(TimePoint time, ZonePeriod early, ZonePeriod late)
        : base($"{time} is ambiguous. It could be\n{Describe(time, early)} or\n{Describe(time, late)}") { }

    static string Describe(TimePoint time, ZonePeriod period) =>
        $"{time} {period.Abbreviation} == {period.ToSystem(time.SinceEpoch)} UTC";
}
