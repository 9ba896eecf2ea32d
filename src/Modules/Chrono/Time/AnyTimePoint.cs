using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Chrono;

[assembly: PyConverter(typeof(AnyTimePointConverter))]

namespace Modules.Chrono;

/// <summary>
/// A time point as scripts may give it, everywhere: a time point, a calendar date, which is its first moment, or a duration
/// since the epoch of whatever clock is meant, where a bare number counts milliseconds.
/// </summary>
public readonly record struct AnyTimePoint(Duration SinceEpoch, ClockKind? Clock, bool IsDate = false)
{
    public static implicit operator AnyTimePoint(TimePoint point) => new(point.SinceEpoch, point.Clock);

    public static implicit operator AnyTimePoint(Duration sinceEpoch) => new(sinceEpoch, null);

    public static implicit operator AnyTimePoint(FullDate date) => new(date.SinceEpoch, ClockKind.System, IsDate: true);

    /// <summary>The day that this is the beginning of, since 1970.</summary>
    public long ToDays()
    {
        if (Clock is not (ClockKind.System or ClockKind.Local))
            throw PyError.TypeError("Argument is not a system time point.");
        return SinceEpoch.In(Unit.Days).Count();
    }

    /// <summary>The time since the epoch, if this can be a moment of the given clock. A date is one of the system and of any place.</summary>
    public Duration On(ClockKind clock)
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
    public override bool Fits(BorrowedRef value, bool exact) =>
        PyConvert<TimePoint>.Fits(value, exact)
        || PyConvert<FullDate>.Fits(value, exact)
        || PyConvert<AnyDuration>.Fits(value, exact);

    public override AnyTimePoint Read(BorrowedRef value)
    {
        if (PyConvert<TimePoint>.Fits(value, exact: true))
            return PyConvert<TimePoint>.Read(value);
        if (PyConvert<FullDate>.Fits(value, exact: true))
            return PyConvert<FullDate>.Read(value);
        if (PyConvert<AnyDuration>.Fits(value, exact: false))
            return PyConvert<AnyDuration>.Read(value).Value;
        throw new PyMisfit(value, "time_point");
    }

    public override NewRef Write(AnyTimePoint value) => throw new NotSupportedException();
}
