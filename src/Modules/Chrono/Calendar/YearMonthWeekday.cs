/*
 * Implements full dates that name a weekday by its position in a month, such as the second Monday,
 * or the last one. The day of the month is not stored but calculated from the weekday on which the
 * month starts or ends. FullDate holds year and month, while these classes add the weekday, its
 * validity and the conversion to a day count.
 */
using Interpreter.Binding;

namespace Modules.Chrono;

[PyType("chrono.year_month_weekday", Doc = "The first to fifth occurrence of a weekday in a month of a year.")]
public sealed partial class YearMonthWeekday : FullDate
{
    readonly WeekdayIndexed weekday;

    [Py]
    public YearMonthWeekday(Year year, Month month, WeekdayIndexed weekdayIndexed)
        : base(year, month) => weekday = weekdayIndexed;

    /// <summary>Creates the date from another date, or from a time point that counts whole days.</summary>
    [Py]
    public YearMonthWeekday(AnyTimePoint day)
        : base(day, out int dayOfMonth) => weekday = new(new Weekday(day), (dayOfMonth - 1) / 7 + 1);

    private protected override long DayKey => weekday.Weekday().Value * 16 + weekday.IndexInMonth;

    private protected override string TypeName => "year_month_weekday";

    /// <summary>
    /// The key puts the weekday before the position, which is not calendar order: the second Sunday
    /// has key 2 and the first Monday 17, although that Monday comes earlier.
    /// </summary>
    private protected override bool IsOrdered => false;

    [Py(Doc = "Returns the weekday.")]
    public Weekday Weekday() => weekday.Weekday();

    [Py(Doc = "Returns the position in the month, starting at 1.")]
    public int Index() => weekday.IndexInMonth;

    [Py(Doc = "Returns the weekday and its position in the month.")]
    public WeekdayIndexed WeekdayIndexed() => weekday;

    int DayOfMonth
    {
        get
        {
            // Counts the days from the first of the month to the first such weekday; adding 7
            // keeps the dividend from being negative. March 2024 starts on a Friday (5), so for
            // Monday (1) this is (1 - 5 + 7) % 7 = 3, and the second Monday is 1 + 3 + 7 = 11.
            int daysToFirst = (weekday.Weekday().Value - CivilCalendar.GetWeekday(CountDaysTo(1)) + 7) % 7;
            return 1 + daysToFirst + 7 * (weekday.IndexInMonth - 1);
        }
    }

    /// <summary>
    /// A fifth occurrence can lie past the end of the month: for the fifth Monday of March 2024,
    /// DayOfMonth is 32, so the date is invalid.
    /// </summary>
    private protected override bool IsDayValid() =>
        weekday.Ok() && DayOfMonth <= CivilCalendar.DaysInMonth(Year().Value, Month().Value);

    private protected override long CountDays() => CountDaysTo(DayOfMonth);

    private protected override FullDate WithYearAndMonth(Year year, Month month) => new YearMonthWeekday(year, month, weekday);

    private protected override string Describe() => $"{Year()}/{Month()}/{weekday}";
}

[PyType("chrono.year_month_weekday_last", Doc = "The last occurrence of a weekday in a month of a year.")]
public sealed partial class YearMonthWeekdayLast : FullDate
{
    readonly WeekdayLast weekday;

    [Py]
    public YearMonthWeekdayLast(Year year, Month month, WeekdayLast weekdayLast)
        : base(year, month) => weekday = weekdayLast;

    private protected override long DayKey => weekday.Weekday().Value;

    private protected override string TypeName => "year_month_weekday_last";

    private protected override bool IsOrdered => false;

    [Py(Doc = "Returns the weekday.")]
    public Weekday Weekday() => weekday.Weekday();

    [Py(Doc = "Returns the last weekday of the month.")]
    public WeekdayLast WeekdayLast() => weekday;

    /// <summary>
    /// A month has at least 28 days and therefore contains all seven weekdays, so a valid weekday
    /// is sufficient.
    /// </summary>
    private protected override bool IsDayValid() => weekday.Ok();

    private protected override long CountDays()
    {
        long lastDay = CountDaysTo(CivilCalendar.DaysInMonth(Year().Value, Month().Value));
        // Steps back from the last day by 0 to 6 days. March 2024 ends on a Sunday (0), so for
        // Friday (5) it goes back (0 - 5 + 7) % 7 = 2 days, to the 29th.
        return lastDay - (CivilCalendar.GetWeekday(lastDay) - weekday.Weekday().Value + 7) % 7;
    }

    private protected override FullDate WithYearAndMonth(Year year, Month month) =>
        new YearMonthWeekdayLast(year, month, weekday);

    private protected override string Describe() => $"{Year()}/{Month()}/{weekday}";
}
