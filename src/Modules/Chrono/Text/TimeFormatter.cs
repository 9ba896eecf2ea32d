/*
 * Turns a format string and a set of FormatFields into text. Format creates a formatter, whose
 * Write(string) scans the characters and hands each flag to Write(char, bool). That method writes
 * the value through WriteTime, WriteWeek, WriteOffset or WriteDate, or expands a composed flag
 * such as %F by calling Write(string) again. All of them append to the same output. A flag that is
 * unknown or lacks its value throws a FormatException, so the caller gets no partial text.
 */
using System.Globalization;
using System.Text;

namespace Modules.Chrono;

/// <summary>Formats a date, time or duration with flags such as "%Y-%m-%d". All other characters are copied.</summary>
sealed class TimeFormatter
{
    readonly StringBuilder output = new();
    readonly FormatFields fields;
    /// <summary>
    /// Belongs to the whole text, not to one flag: minus 90 minutes with "%H:%M" gives "-01:30",
    /// with no second sign before the minutes.
    /// </summary>
    bool isSignWritten;

    TimeFormatter(FormatFields fields) => this.fields = fields;

    public static string Format(string format, FormatFields fields)
    {
        var formatter = new TimeFormatter(fields);
        formatter.Write(format);
        return formatter.output.ToString();
    }

    void Write(string format)
    {
        for (int i = 0; i < format.Length; i++)
        {
            // A '%' at the very end has no flag after it and is copied like an ordinary character.
            if (format[i] != '%' || i + 1 == format.Length)
            {
                output.Append(format[i]);
                continue;
            }
            // The modifiers E and O select an alternative format. Only the UTC offset has one.
            bool hasModifier = format[i + 1] is 'E' or 'O' && i + 2 < format.Length;
            // Moves to the flag itself, and the loop then steps past it: for "%Ez", i goes from 0
            // to 2. In a format that ends with "%E", the E counts as the flag and is rejected by
            // WriteDate.
            i += hasModifier ? 2 : 1;
            Write(format[i], hasModifier);
        }
    }

    void Write(char flag, bool hasModifier)
    {
        switch (flag)
        {
            case '%':
                output.Append('%');
                break;
            case 'n':
                output.Append('\n');
                break;
            case 't':
                output.Append('\t');
                break;
            case 'z':
                WriteOffset(withColon: hasModifier);
                break;
            case 'Z':
                output.Append(fields.ZoneName ?? throw CreateMissingValueError(flag));
                break;
            case 'H' or 'I' or 'M' or 'S' or 'p' or 'Q' or 'q':
                WriteTime(flag, fields.Time ?? throw CreateMissingValueError(flag));
                break;
            // Has to come before the general case for 'j': a duration has no day of the year, so
            // %j gives its number of whole days, such as 2 for 50 hours.
            case 'j' when fields.IsDuration:
                output.Append(fields.Time!.Value.ConvertTo(Unit.Days, Rounding.Floor).Count());
                break;
            case 'j' or 'U' or 'W' or 'V' or 'G' or 'g':
                WriteWeek(flag, fields.Days ?? throw CreateMissingValueError(flag));
                break;
            default:
                // The composed formats contain no composed flags themselves, so the recursion ends
                // after one level.
                if (GetComposedFormat(flag) is { } format)
                    Write(format);
                else
                    WriteDate(flag);
                break;
        }
    }

    static string? GetComposedFormat(char flag) =>
        flag switch
        {
            'c' => "%a %b %e %H:%M:%S %Y",
            'D' or 'x' => "%m/%d/%y",
            'F' => "%Y-%m-%d",
            'r' => "%I:%M:%S %p",
            'R' => "%H:%M",
            'T' or 'X' => "%H:%M:%S",
            _ => null,
        };

    void WriteDate(char flag)
    {
        // These functions throw only when a flag asks for the value. A Month alone can therefore
        // be written with %b, although it has no year.
        long GetYear() => fields.Year ?? throw CreateMissingValueError(flag);
        int GetMonth() => fields.Month ?? throw CreateMissingValueError(flag);
        int GetDay() => fields.Day ?? throw CreateMissingValueError(flag);
        int GetWeekday() => fields.Weekday ?? throw CreateMissingValueError(flag);
        // %C and %y round the century down, so that the two digits of %y are never negative: year
        // -1 has the century -1 and the remainder -1 + 100 = 99. %u differs from %w only for
        // Sunday, which is 7 instead of 0.
        output.Append(
            flag switch
            {
                'Y' => DateTimeText.FormatYear(GetYear()),
                'C' => FormatNumber(CivilCalendar.FloorDivide(GetYear(), 100)),
                'y' => FormatNumber(GetYear() - 100 * CivilCalendar.FloorDivide(GetYear(), 100)),
                'm' => FormatNumber(GetMonth()),
                'b' or 'h' => DateTimeText.GetShortMonthName(GetMonth()),
                'B' => DateTimeText.GetMonthName(GetMonth()),
                'd' => FormatNumber(GetDay()),
                'e' => GetDay().ToString(CultureInfo.InvariantCulture).PadLeft(2),
                'a' => DateTimeText.GetShortWeekdayName(GetWeekday()),
                'A' => DateTimeText.GetWeekdayName(GetWeekday()),
                'w' => GetWeekday().ToString(CultureInfo.InvariantCulture),
                'u' => (GetWeekday() == 0 ? 7 : GetWeekday()).ToString(CultureInfo.InvariantCulture),
                _ => throw new FormatException($"%{flag} is not a format flag."),
            }
        );
    }

    void WriteTime(char flag, Duration time)
    {
        // These flags describe the duration as it is stored, its count and its unit, so they need
        // neither the split into hours and minutes nor the separate sign.
        if (flag is 'Q' or 'q')
        {
            output.Append(flag == 'Q' ? time.Count().ToString(CultureInfo.InvariantCulture) : time.Unit.Suffix);
            return;
        }
        var parts = new DayTime(time);
        long hours = parts.Hours().Count();
        // Write the sign once, before the first part of the time.
        if (parts.IsNegative() && !isSignWritten)
            output.Append('-');
        // Set for positive times as well: the fields do not change while one text is written, so
        // no later part could need a sign.
        isSignWritten = true;
        switch (flag)
        {
            case 'H':
                output.Append(FormatNumber(hours));
                break;
            case 'I':
                // Maps the hours to 1 to 12: 0 becomes 12, 12 stays 12 and 13 becomes 1.
                output.Append(FormatNumber((hours + 11) % 12 + 1));
                break;
            case 'M':
                output.Append(FormatNumber(parts.Minutes().Count()));
                break;
            case 'S':
                output.Append(parts.FormatSeconds());
                break;
            case 'p':
                // A duration can exceed a day, so whole days are dropped first: 30 hours count as
                // 6, which is AM.
                output.Append(hours % 24 < 12 ? "AM" : "PM");
                break;
        }
    }

    /// <summary>
    /// Writes the day of the year, the number of the week or the year of the ISO week. Weeks start on Sunday for %U, otherwise
    /// on Monday. %V, %G and %g follow ISO 8601.
    /// </summary>
    void WriteWeek(char flag, long days)
    {
        // FormatFields sets the year together with the days, so it is present whenever this method
        // is called.
        long year = fields.Year!.Value;
        // Counts from 0 for January 1, which is why %j adds 1.
        int dayOfYear = (int)(days - CivilCalendar.ToDays(year, 1, 1));
        int daysSinceMonday = (CivilCalendar.GetWeekday(days) + 6) % 7;
        // The ISO week belongs to the year of its Thursday.
        long thursday = days - daysSinceMonday + 3;
        // The year can differ from the date's own. 2021-01-01 is a Friday, and its Thursday is
        // 2020-12-31. That is day 365 of 2020, counted from 0, so %G gives 2020 and %V gives 365 /
        // 7 + 1 = 53.
        long isoYear = CivilCalendar.FromDays(thursday).Year;
        // For %U and %W, the days before the first Sunday or Monday of the year are in week 0.
        // 2021 starts on a Friday: for January 1, %U gives (0 + 7 - 5) / 7 = 0, and for Sunday,
        // January 3, (2 + 7 - 0) / 7 = 1.
        output.Append(
            flag switch
            {
                'j' => (dayOfYear + 1).ToString("000", CultureInfo.InvariantCulture),
                'U' => FormatNumber((dayOfYear + 7 - CivilCalendar.GetWeekday(days)) / 7),
                'W' => FormatNumber((dayOfYear + 7 - daysSinceMonday) / 7),
                'V' => FormatNumber((thursday - CivilCalendar.ToDays(isoYear, 1, 1)) / 7 + 1),
                'G' => DateTimeText.FormatYear(isoYear),
                _ => FormatNumber(isoYear - 100 * CivilCalendar.FloorDivide(isoYear, 100)),
            }
        );
    }

    /// <summary>
    /// The sign is written even for zero: UTC gives +0000, or +00:00 with a modifier. Local time
    /// points carry no offset and cause an exception.
    /// </summary>
    void WriteOffset(bool withColon)
    {
        var parts = new DayTime(fields.Offset ?? throw CreateMissingValueError('z'));
        output.Append(parts.IsNegative() ? '-' : '+');
        output
            .Append(FormatNumber(parts.Hours().Count()))
            .Append(withColon ? ":" : "")
            .Append(FormatNumber(parts.Minutes().Count()));
    }

    /// <summary>
    /// Pads to two digits but does not cut longer numbers: 5 becomes 05, and 100 hours stay 100.
    /// </summary>
    static string FormatNumber(long value) => value.ToString("00", CultureInfo.InvariantCulture);

    static FormatException CreateMissingValueError(char flag) => new($"The value does not support the format flag %{flag}.");
}
