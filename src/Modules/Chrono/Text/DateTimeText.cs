using System.Globalization;

namespace Modules.Chrono;

/// <summary>Formats dates and times as text. Names of months and weekdays are always English.</summary>
static class DateTimeText
{
    static readonly DateTimeFormatInfo englishNames = CultureInfo.InvariantCulture.DateTimeFormat;

    /// <summary>Gets or sets whether repr() returns only the text of a value, without its type.</summary>
    public static bool IsCompact { get; set; }

    public static string FormatRepr(string type, string text) => IsCompact ? text : $"chrono.{type}({text})";

    /// <summary>Returns the year with at least four digits.</summary>
    public static string FormatYear(long year) => year.ToString("0000", CultureInfo.InvariantCulture);

    public static string GetMonthName(int month) => englishNames.GetMonthName(month);

    public static string GetShortMonthName(int month) => englishNames.GetAbbreviatedMonthName(month);

    public static string GetWeekdayName(int weekday) => englishNames.GetDayName((DayOfWeek)weekday);

    public static string GetShortWeekdayName(int weekday) => englishNames.GetAbbreviatedDayName((DayOfWeek)weekday);

    /// <summary>
    /// Returns the text of a civil time point: only the date if its unit is a day or longer, otherwise date and time.
    /// </summary>
    public static string FormatTimePoint(TimePoint point) =>
        TimeFormatter.Format(point.SinceEpoch.Unit.Length < Unit.Days.Length ? "%F %T" : "%F", FormatFields.From(point));
}
