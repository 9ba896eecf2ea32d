/*
 * Picks the result type of "/" by matching the types of both operands, which arrive from the
 * operators of CalendarValue. Python evaluates "/" from left to right, so a full date takes two
 * calls: year(2024) / 2 gives a YearMonth, and / 29 then gives a YearMonthDay. With the year last,
 * month(2) / 29 gives a MonthDay first, and InYear adds the year. An int beside a Year is a month,
 * while an int after a Month is a day. Numbers are not range-checked here, so an impossible date
 * is built and Ok reports it; only a pair without a pattern raises a TypeError.
 */
using Interpreter.Binding;

namespace Modules.Chrono;

/// <summary>
/// Combines parts of a date with the "/" operator, in the order year/month/day, month/day/year or day/month/year. A part may be a
/// plain integer if the other operand makes its meaning clear.
/// </summary>
static class DateComposition
{
    /// <param name="left">A date part or an int.</param>
    /// <param name="right">A date part or an int.</param>
    public static CalendarValue Combine(object left, object right) =>
        (left, right) switch
        {
            (Year year, Month month) => new YearMonth(year, month),
            (Year year, int month) => new YearMonth(year, new(month)),

            (Month month, Day day) => new MonthDay(month, day),
            (Month month, int day) => new MonthDay(month, new(day)),
            (int month, Day day) => new MonthDay(new(month), day),
            (Day day, Month month) => new MonthDay(month, day),
            (Day day, int month) => new MonthDay(new(month), day),

            (Month month, LastSpec) => new MonthDayLast(month),
            (LastSpec, Month month) => new MonthDayLast(month),
            (int month, LastSpec) => new MonthDayLast(new(month)),
            (LastSpec, int month) => new MonthDayLast(new(month)),
            (Month month, WeekdayIndexed weekday) => new MonthWeekday(month, weekday),
            (WeekdayIndexed weekday, Month month) => new MonthWeekday(month, weekday),
            (int month, WeekdayIndexed weekday) => new MonthWeekday(new(month), weekday),
            (WeekdayIndexed weekday, int month) => new MonthWeekday(new(month), weekday),
            (Month month, WeekdayLast weekday) => new MonthWeekdayLast(month, weekday),
            (WeekdayLast weekday, Month month) => new MonthWeekdayLast(month, weekday),
            (int month, WeekdayLast weekday) => new MonthWeekdayLast(new(month), weekday),
            (WeekdayLast weekday, int month) => new MonthWeekdayLast(new(month), weekday),

            (YearMonth date, Day day) => new YearMonthDay(date.Year(), date.Month(), day),
            (YearMonth date, int day) => new YearMonthDay(date.Year(), date.Month(), new(day)),
            (YearMonth date, LastSpec) => new YearMonthDayLast(date.Year(), new(date.Month())),
            (YearMonth date, WeekdayIndexed weekday) => new YearMonthWeekday(date.Year(), date.Month(), weekday),
            (YearMonth date, WeekdayLast weekday) => new YearMonthWeekdayLast(date.Year(), date.Month(), weekday),

            (Year year, MonthDay or MonthDayLast or MonthWeekday or MonthWeekdayLast) => InYear(year, right),
            (int year, MonthDay or MonthDayLast or MonthWeekday or MonthWeekdayLast) => InYear(new(year), right),
            (MonthDay or MonthDayLast or MonthWeekday or MonthWeekdayLast, Year year) => InYear(year, left),
            (MonthDay or MonthDayLast or MonthWeekday or MonthWeekdayLast, int year) => InYear(new(year), left),

            _ => throw PyError.TypeError($"{left}/{right} is not a date or a part of a date."),
        };

    /// <summary>
    /// Expects one of the four yearless types that the patterns in Combine let through. The last
    /// arm relies on this: it casts without a test, so a type added to those patterns needs its own
    /// arm here, or the cast throws. The year may stand on either side of the operator, so 2024 /
    /// (month(2) / 29) and month(2) / 29 / 2024 both arrive here with the same arguments.
    /// </summary>
    static FullDate InYear(Year year, object day) =>
        day switch
        {
            MonthDay value => new YearMonthDay(year, value.Month(), value.Day()),
            MonthDayLast value => new YearMonthDayLast(year, value),
            MonthWeekday value => new YearMonthWeekday(year, value.Month(), value.WeekdayIndexed()),
            var value => new YearMonthWeekdayLast(
                year,
                ((MonthWeekdayLast)value).Month(),
                ((MonthWeekdayLast)value).WeekdayLast()
            ),
        };
}
