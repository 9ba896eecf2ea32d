using System.Globalization;

namespace Modules.Chrono;

/// <summary>How dates and times read. Names are English, whatever the system speaks.</summary>
static class Texts
{
    static readonly DateTimeFormatInfo names = CultureInfo.InvariantCulture.DateTimeFormat;

    /// <summary>Whether repr() gives the plain text instead of naming the type as well.</summary>
    public static bool Compact { get; set; }

    public static string Repr(string type, string text) => Compact ? text : $"chrono.{type}({text})";

    /// <summary>At least four digits.</summary>
    public static string Year(long year) => year.ToString("0000", CultureInfo.InvariantCulture);

    public static string Month(int month) => names.GetMonthName(month);

    public static string ShortMonth(int month) => names.GetAbbreviatedMonthName(month);

    public static string Weekday(int weekday) => names.GetDayName((DayOfWeek)weekday);

    public static string ShortWeekday(int weekday) => names.GetAbbreviatedDayName((DayOfWeek)weekday);

    /// <summary>A civil time point: the date alone when it counts days, otherwise with the time.</summary>
    public static string Describe(TimePoint point) =>
        TimeFormatter.Format(point.SinceEpoch.Unit.Length < Unit.Days.Length ? "%F %T" : "%F", FormatFields.Of(point));
}
