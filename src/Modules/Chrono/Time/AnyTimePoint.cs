using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Chrono;

[assembly: PyConverter(typeof(AnyTimePointConverter))]

namespace Modules.Chrono;

/// <summary>
/// A time point as scripts can pass it: a time point, a calendar date, which means the start of the day, or a duration since the
/// epoch of the expected clock. A plain number counts milliseconds.
/// </summary>
public readonly record struct AnyTimePoint(Duration SinceEpoch, ClockKind? Clock, bool IsDate = false)
{
    public static implicit operator AnyTimePoint(TimePoint point) => new(point.SinceEpoch, point.Clock);

    public static implicit operator AnyTimePoint(Duration sinceEpoch) => new(sinceEpoch, null);

    public static implicit operator AnyTimePoint(FullDate date) => new(date.SinceEpoch, ClockKind.System, IsDate: true);

    /// <summary>
    /// Returns the number of days since 1970-01-01. The value must be the start of a day in system or local time.
    /// </summary>
    public long ToDays()
    {
        if (Clock is not (ClockKind.System or ClockKind.Local))
            throw PyError.TypeError("Argument is not a system time point.");
        return SinceEpoch.ConvertTo(Unit.Days).Count();
    }

    /// <summary>
    /// Returns the time since the epoch. Throws an exception if the value cannot be a time point of the given clock. Dates are
    /// valid for the system clock and for local time.
    /// </summary>
    public Duration GetTimeSinceEpoch(ClockKind clock)
    {
        if (Clock is null || Clock == clock || (IsDate && clock == ClockKind.Local))
            return SinceEpoch;
        throw PyError.TypeError(
            clock switch
            {
                ClockKind.System => "Argument is not a system time point.",
                ClockKind.Local => "Argument is not a local time point.",
                _ => "Argument is not a duration or time_point object of same clock.",
            }
        );
    }
}

sealed class AnyTimePointConverter : PyConverter<AnyTimePoint>
{
    public override bool Matches(BorrowedRef value, bool exact) =>
        PyConvert<TimePoint>.Matches(value, exact)
        || PyConvert<FullDate>.Matches(value, exact)
        || PyConvert<AnyDuration>.Matches(value, exact);

    public override AnyTimePoint Read(BorrowedRef value)
    {
        if (PyConvert<TimePoint>.Matches(value, exact: true))
            return PyConvert<TimePoint>.Read(value);
        if (PyConvert<FullDate>.Matches(value, exact: true))
            return PyConvert<FullDate>.Read(value);
        if (PyConvert<AnyDuration>.Matches(value, exact: false))
            return PyConvert<AnyDuration>.Read(value).Value;
        throw new PyTypeMismatchException(value, "time_point");
    }

    public override NewRef Write(AnyTimePoint value) => throw new NotSupportedException();
}
