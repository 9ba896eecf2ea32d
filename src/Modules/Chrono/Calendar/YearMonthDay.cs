/*
 * Implements two kinds of full date: one with a fixed day of the month and one that means the last
 * day, whichever that is. Both leave year and month to FullDate and supply what depends on the
 * day: its key, its validity, the day count and a copy for another year and month. CivilCalendar
 * provides the lengths of the months.
 */
using System.Globalization;
using Interpreter.Binding;

namespace Modules.Chrono;

[PyType("chrono.year_month_day", Doc = "A date with a day of the month.")]
public sealed partial class YearMonthDay : FullDate
{
    readonly Day day;

    [Py]
    public YearMonthDay(Year year, Month month, Day day)
        : base(year, month) => this.day = day;

    [Py]
    public YearMonthDay(int year, int month, int day)
        : this(new Year(year), new(month), new(day)) { }

    /// <summary>Creates the date from another date, or from a time point that counts whole days.</summary>
    [Py]
    public YearMonthDay(AnyTimePoint day)
        : base(day, out int dayOfMonth) => this.day = new(dayOfMonth);

    private protected override long DayKey => day.Value;

    private protected override string TypeName => "year_month_day";

    [Py(Doc = "Returns the day of the month.")]
    public Day Day() => day;

    /// <summary>
    /// The upper limit depends on month and year: the 29th of February is valid in 2024 but not in
    /// 2023.
    /// </summary>
    private protected override bool IsDayValid() =>
        day.Value >= 1 && day.Value <= CivilCalendar.DaysInMonth(Year().Value, Month().Value);

    private protected override long CountDays() => CountDaysTo(day.Value);

    /// <summary>
    /// Keeps the day even if the new month is shorter, so moving January 31 to February gives a
    /// date whose day is invalid.
    /// </summary>
    private protected override FullDate WithYearAndMonth(Year year, Month month) => new YearMonthDay(year, month, day);

    private protected override string Describe() =>
        string.Create(CultureInfo.InvariantCulture, $"{DateTimeText.FormatYear(Year().Value)}-{Month().Value:00}-{day.Value:00}");
}

[PyType("chrono.year_month_day_last", Doc = "The last day of a month in a year.")]
public sealed partial class YearMonthDayLast : FullDate
{
    [Py]
    public YearMonthDayLast(Year year, MonthDayLast monthDayLast)
        : base(year, monthDayLast.Month()) { }

    /// <summary>
    /// The day follows from year and month, so it adds nothing that could distinguish two values.
    /// </summary>
    private protected override long DayKey => 0;

    private protected override string TypeName => "year_month_day_last";

    /// <summary>
    /// Calculated on demand: February gives 29 in 2024 and 28 in 2023.
    /// </summary>
    [Py(Doc = "Returns the day of the month.")]
    public Day Day() => new(CivilCalendar.DaysInMonth(Year().Value, Month().Value));

    private protected override bool IsDayValid() => true;

    private protected override long CountDays() => CountDaysTo(Day().Value);

    /// <summary>
    /// The result means the end of the new month, so January 31 becomes February 29 in 2024, unlike
    /// with YearMonthDay.
    /// </summary>
    private protected override FullDate WithYearAndMonth(Year year, Month month) => new YearMonthDayLast(year, new(month));

    private protected override string Describe() => $"{Year()}/{Month()}/last";
}
