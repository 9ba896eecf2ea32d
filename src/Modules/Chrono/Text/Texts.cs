using System.Globalization;

namespace Modules.Chrono;

/// <summary>Formats dates and times as text. Names of months and weekdays are always English.</summary>
static class Texts
{
    static readonly DateTimeFormatInfo names = CultureInfo.InvariantCulture.DateTimeFormat;

    /// <summary>Gets or sets whether repr() returns only the text of a value, without its type.</summary>
    public static bool Compact { get; set; }

    public static string Repr(string type, string text) => Compact ? text : $"chrono.{type}({text})";

    /// <summary>Returns the year with at least four digits.</summary>
    public static string Year(long year) => year.ToString("0000", CultureInfo.InvariantCulture);

    public static string Month(int month) => names.GetMonthName(month);

    public static string ShortMonth(int month) => names.GetAbbreviatedMonthName(month);

    public static string Weekday(int weekday) => names.GetDayName((DayOfWeek)weekday);

    public static string ShortWeekday(int weekday) => names.GetAbbreviatedDayName((DayOfWeek)weekday);

    /// <summary>
    /// Returns the text of a civil time point: only the date if its unit is a day or longer, otherwise date and time.
    /// </summary>
    public static string Describe(TimePoint point) =>
        TimeFormatter.Format(point.SinceEpoch.Unit.Length < Unit.Days.Length ? "%F %T" : "%F", FormatFields.Of(point));
}
