using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>
/// A point in time on a clock: the time since the clock's epoch. Time points of different clocks cannot be ordered or subtracted.
/// </summary>
[PyType("chrono.time_point")]
public readonly partial struct TimePoint : IEquatable<TimePoint>, IComparable<TimePoint>
{
    const string OtherClockMessage = "Argument is not a duration or time_point object of same clock.";

    public TimePoint(Duration sinceEpoch, ClockKind clock) => (SinceEpoch, Clock) = (sinceEpoch, clock);

    public Duration SinceEpoch { get; }

    public ClockKind Clock { get; }

    /// <summary>Gets the type of the clock. Scripts can compare it: <c>point.clock is chrono.steady_clock</c>.</summary>
    [Py("clock")]
    public Type ClockType => Clock.GetScriptType();

    [Py(Doc = "Returns the time since the epoch of the clock.")]
    public Duration TimeSinceEpoch() => SinceEpoch;

    /// <summary>Returns the time since the start of the day.</summary>
    [Py(Doc = "Returns the time since the start of the day.")]
    public Duration SinceMidnight() => SinceEpoch - SinceEpoch.ConvertTo(Unit.Days, Rounding.Floor);

    public TimePoint ConvertTo(Unit unit, Rounding rounding = Rounding.Exact) => new(SinceEpoch.ConvertTo(unit, rounding), Clock);

    [Py(MismatchMessage = "Argument is not a duration object.")]
    public static TimePoint operator +(TimePoint a, Duration b) => new(a.SinceEpoch + b, a.Clock);

    [Py(MismatchMessage = OtherClockMessage)]
    public static TimePoint operator -(TimePoint a, Duration b) => new(a.SinceEpoch - b, a.Clock);

    [Py(MismatchMessage = OtherClockMessage)]
    public static Duration operator -(TimePoint a, TimePoint b) => a.SinceEpoch - b.GetTimeSinceEpoch(a.Clock);

    [Py]
    public static bool operator ==(TimePoint a, TimePoint b) => a.Equals(b);

    public static bool operator !=(TimePoint a, TimePoint b) => !a.Equals(b);

    [Py]
    public static bool operator <(TimePoint a, TimePoint b) => a.CompareTo(b) < 0;

    [Py]
    public static bool operator >(TimePoint a, TimePoint b) => a.CompareTo(b) > 0;

    [Py]
    public static bool operator <=(TimePoint a, TimePoint b) => a.CompareTo(b) <= 0;

    [Py]
    public static bool operator >=(TimePoint a, TimePoint b) => a.CompareTo(b) >= 0;

    public int CompareTo(TimePoint other) => SinceEpoch.CompareTo(other.GetTimeSinceEpoch(Clock));

    public bool Equals(TimePoint other) => Clock == other.Clock && SinceEpoch == other.SinceEpoch;

    public override bool Equals(object? other) => other is TimePoint point && Equals(point);

    [Py("__hash__")]
    public override int GetHashCode() => SinceEpoch.GetHashCode();

    /// <summary>Returns the time since the epoch. Throws an exception if the time point belongs to another clock.</summary>
    Duration GetTimeSinceEpoch(ClockKind clock) => Clock == clock ? SinceEpoch : throw PyError.TypeError(OtherClockMessage);

    /// <summary>Returns the date and time for system and local time points, otherwise the time since the epoch.</summary>
    [Py("__str__")]
    public override string ToString() => Clock <= ClockKind.Local ? DateTimeText.FormatTimePoint(this) : SinceEpoch.ToString();

    [Py("__repr__")]
    string ToRepr() => DateTimeText.FormatRepr("time_point", ToString());
}
