namespace Modules.Chrono;

/// <summary>
/// Converts between dates and day numbers in the Gregorian calendar, which is extended without limit in both directions. Day
/// numbers count from 1970-01-01. The calculation uses the calendar's 400-year cycle and years that start in March, so that the
/// leap day is the last day of a year.
/// </summary>
static class CivilCalendar
{
    const int DaysInCycle = 146097;

    /// <summary>The number of days from 0000-03-01 to 1970-01-01.</summary>
    const int DaysToEpoch = 719468;

    public static bool IsLeapYear(long year) => year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);

    public static int DaysInMonth(long year, int month) =>
        month switch
        {
            2 => IsLeapYear(year) ? 29 : 28,
            4 or 6 or 9 or 11 => 30,
            _ => 31,
        };

    public static long ToDays(long year, int month, int day)
    {
        long marchYear = month <= 2 ? year - 1 : year;
        long cycle = FloorDivide(marchYear, 400);
        long yearOfCycle = marchYear - cycle * 400;
        int dayOfYear = (153 * ((month + 9) % 12) + 2) / 5 + day - 1;
        return cycle * DaysInCycle + yearOfCycle * 365 + yearOfCycle / 4 - yearOfCycle / 100 + dayOfYear - DaysToEpoch;
    }

    public static (long Year, int Month, int Day) FromDays(long days)
    {
        days += DaysToEpoch;
        long cycle = FloorDivide(days, DaysInCycle);
        long dayOfCycle = days - cycle * DaysInCycle;
        long yearOfCycle = (dayOfCycle - dayOfCycle / 1460 + dayOfCycle / 36524 - dayOfCycle / 146096) / 365;
        int dayOfYear = (int)(dayOfCycle - (365 * yearOfCycle + yearOfCycle / 4 - yearOfCycle / 100));
        int monthFromMarch = (5 * dayOfYear + 2) / 153;
        int month = (monthFromMarch + 2) % 12 + 1;
        return (cycle * 400 + yearOfCycle + (month <= 2 ? 1 : 0), month, dayOfYear - (153 * monthFromMarch + 2) / 5 + 1);
    }

    /// <summary>Returns the weekday of a day number, from 0 for Sunday to 6 for Saturday.</summary>
    public static int GetWeekday(long days) => (int)((days % 7 + 11) % 7);

    public static long FloorDivide(long value, long divisor) => value / divisor - (value % divisor < 0 ? 1 : 0);
}
