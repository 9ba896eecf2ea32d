/*
 * Holds the four kinds of date that lack a year. DateComposition builds them from a month and a
 * day part, and its InYear reads the parts back to create a FullDate once a year joins. The parts
 * are stored unchecked and judged by Ok. Key packs them into one number, on which CalendarValue
 * bases equality and hashing, and also the order of the two types without a weekday.
 */
using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>A day of a month in any year.</summary>
[PyType("chrono.month_day")]
public sealed partial class MonthDay : CalendarValue
{
    readonly Month month;
    readonly Day day;

    [Py]
    public MonthDay(Month month, Day day) => (this.month, this.day) = (month, day);

    /// <summary>
    /// The factor 256 makes the month outweigh the day: February 29 gives 2 * 256 + 29 = 541, which
    /// sorts before March 1 with 769.
    /// </summary>
    private protected override long Key => month.Value * 256L + day.Value;

    private protected override string TypeName => "month_day";

    [Py(Doc = "Returns the month.")]
    public Month Month() => month;

    [Py(Doc = "Returns the day of the month.")]
    public Day Day() => day;

    /// <summary>Returns whether the day exists in any year. February 29 is valid.</summary>
    public override bool Ok() => month.Ok() && day.Value >= 1 && day.Value <= CivilCalendar.DaysInMonth(2000, month.Value);

    private protected override string Describe() => $"{month}/{day}";
}

/// <summary>The last day of a month in any year.</summary>
[PyType("chrono.month_day_last")]
public sealed partial class MonthDayLast : CalendarValue
{
    readonly Month month;

    [Py]
    public MonthDayLast(Month month) => this.month = month;

    private protected override long Key => month.Value;

    private protected override string TypeName => "month_day_last";

    [Py(Doc = "Returns the month.")]
    public Month Month() => month;

    public override bool Ok() => month.Ok();

    private protected override string Describe() => $"{month}/last";
}

/// <summary>The first to fifth occurrence of a weekday in a month of any year.</summary>
[PyType("chrono.month_weekday")]
public sealed partial class MonthWeekday : CalendarValue
{
    readonly Month month;
    readonly WeekdayIndexed weekday;

    [Py]
    public MonthWeekday(Month month, WeekdayIndexed weekdayIndexed) => (this.month, weekday) = (month, weekdayIndexed);

    /// <summary>
    /// Gives each part its own range of the number, which holds for an index from 0 to 15: month 2,
    /// weekday value 3 and index 1 give 512 + 48 + 1 = 561.
    /// </summary>
    private protected override long Key => month.Value * 256L + weekday.Weekday().Value * 16 + weekday.IndexInMonth;

    private protected override string TypeName => "month_weekday";

    /// <summary>
    /// Makes comparisons such as "&lt;" raise a TypeError, while equality still works through the
    /// key.
    /// </summary>
    private protected override bool IsOrdered => false;

    [Py(Doc = "Returns the month.")]
    public Month Month() => month;

    [Py(Doc = "Returns the weekday and its position in the month.")]
    public WeekdayIndexed WeekdayIndexed() => weekday;

    /// <summary>
    /// Checks the parts separately, because whether a month has a fifth such weekday depends on the
    /// year.
    /// </summary>
    public override bool Ok() => month.Ok() && weekday.Ok();

    private protected override string Describe() => $"{month}/{weekday}";
}

/// <summary>The last occurrence of a weekday in a month of any year.</summary>
[PyType("chrono.month_weekday_last")]
public sealed partial class MonthWeekdayLast : CalendarValue
{
    readonly Month month;
    readonly WeekdayLast weekday;

    [Py]
    public MonthWeekdayLast(Month month, WeekdayLast weekdayLast) => (this.month, weekday) = (month, weekdayLast);

    /// <summary>
    /// No index is needed here, so the weekday takes the low 16 values: month 11 and weekday value
    /// 5 give 181.
    /// </summary>
    private protected override long Key => month.Value * 16L + weekday.Weekday().Value;

    private protected override string TypeName => "month_weekday_last";

    private protected override bool IsOrdered => false;

    [Py(Doc = "Returns the month.")]
    public Month Month() => month;

    [Py(Doc = "Returns the last weekday of the month.")]
    public WeekdayLast WeekdayLast() => weekday;

    /// <summary>
    /// Valid parts are enough, because a month has at least 28 days and so contains every weekday.
    /// </summary>
    public override bool Ok() => month.Ok() && weekday.Ok();

    private protected override string Describe() => $"{month}/{weekday}";
}
