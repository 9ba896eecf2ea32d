using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>
/// A date with year, month and day. The subclasses differ in how they specify the day. Only months and years can be added; the
/// result specifies its day in the same way. To add days, convert the date to a time point: <c>sys_days(date) + days(3)</c>.
/// </summary>
[PyType("chrono._date")]
public abstract partial class FullDate : CalendarValue
{
    readonly YearMonth yearMonth;

    private protected FullDate(Year year, Month month) => yearMonth = new(year, month);

    /// <summary>Sets the year and month from the date of a time point, and returns its day of the month.</summary>
    private protected FullDate(AnyTimePoint point, out int day)
    {
        (long year, int month, day) = CivilCalendar.FromDays(point.ToDays());
        yearMonth = new(new(checked((int)year)), new(month));
    }

    /// <summary>Gets the time from the start of 1970 to the start of the date.</summary>
    public Duration SinceEpoch => new(ToDays(), Unit.Days);

    private protected override long Key => (yearMonth.Year().Value * 256L + yearMonth.Month().Value) * 256 + DayKey;

    private protected abstract long DayKey { get; }

    [Py(Doc = "Returns the year.")]
    public Year Year() => yearMonth.Year();

    [Py(Doc = "Returns the month.")]
    public Month Month() => yearMonth.Month();

    public override bool Ok() => yearMonth.Ok() && IsDayValid();

    public long ToDays() =>
        Ok() ? CountDays() : throw new ArgumentException($"Cannot perform this operation on invalid date: {this}");

    [Py]
    public static FullDate operator +(FullDate date, Duration months)
    {
        YearMonth moved = date.yearMonth + months;
        return date.WithYearAndMonth(moved.Year(), moved.Month());
    }

    [Py]
    public static FullDate operator +(Duration months, FullDate date) => date + months;

    [Py]
    public static FullDate operator -(FullDate date, Duration months) => date + -months;

    /// <summary>Returns whether the day exists. Called only if year and month are valid.</summary>
    private protected abstract bool IsDayValid();

    private protected abstract long CountDays();

    private protected abstract FullDate WithYearAndMonth(Year year, Month month);

    /// <summary>Returns the number of days from 1970-01-01 to a day of this date's month.</summary>
    private protected long CountDaysTo(int day) => CivilCalendar.ToDays(Year().Value, Month().Value, day);
}
