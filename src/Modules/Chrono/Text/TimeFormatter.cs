using System.Globalization;
using System.Text;

namespace Modules.Chrono;

/// <summary>Formats a value with flags such as "%Y-%m-%d". All other characters are copied.</summary>
sealed class TimeFormatter
{
    readonly StringBuilder text = new();
    readonly FormatFields fields;
    bool hasSign;

    TimeFormatter(FormatFields fields) => this.fields = fields;

    public static string Format(string format, FormatFields fields)
    {
        var formatter = new TimeFormatter(fields);
        formatter.Write(format);
        return formatter.text.ToString();
    }

    void Write(string format)
    {
        for (int i = 0; i < format.Length; i++)
        {
            if (format[i] != '%' || i + 1 == format.Length)
            {
                text.Append(format[i]);
                continue;
            }
            // The modifiers E and O select an alternative format. Only the UTC offset has one.
            bool modified = format[i + 1] is 'E' or 'O' && i + 2 < format.Length;
            i += modified ? 2 : 1;
            Write(format[i], modified);
        }
    }

    void Write(char flag, bool modified)
    {
        switch (flag)
        {
            case '%':
                text.Append('%');
                break;
            case 'n':
                text.Append('\n');
                break;
            case 't':
                text.Append('\t');
                break;
            case 'z':
                WriteOffset(withColon: modified);
                break;
            case 'Z':
                text.Append(fields.ZoneName ?? throw Missing(flag));
                break;
            case 'H' or 'I' or 'M' or 'S' or 'p' or 'Q' or 'q':
                WriteTime(flag, fields.Time ?? throw Missing(flag));
                break;
            case 'j' when fields.IsDuration:
                text.Append(fields.Time!.Value.In(Unit.Days, Rounding.Floor).Count());
                break;
            case 'j' or 'U' or 'W' or 'V' or 'G' or 'g':
                WriteWeek(flag, fields.Days ?? throw Missing(flag));
                break;
            default:
                if (Composed(flag) is { } format)
                    Write(format);
                else
                    WriteDate(flag);
                break;
        }
    }

    static string? Composed(char flag) =>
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
        long Year() => fields.Year ?? throw Missing(flag);
        int Month() => fields.Month ?? throw Missing(flag);
        int Day() => fields.Day ?? throw Missing(flag);
        int Weekday() => fields.Weekday ?? throw Missing(flag);
        text.Append(
            flag switch
            {
                'Y' => Texts.Year(Year()),
                'C' => Number(CivilCalendar.FloorDivide(Year(), 100)),
                'y' => Number(Year() - 100 * CivilCalendar.FloorDivide(Year(), 100)),
                'm' => Number(Month()),
                'b' or 'h' => Texts.ShortMonth(Month()),
                'B' => Texts.Month(Month()),
                'd' => Number(Day()),
                'e' => Day().ToString(CultureInfo.InvariantCulture).PadLeft(2),
                'a' => Texts.ShortWeekday(Weekday()),
                'A' => Texts.Weekday(Weekday()),
                'w' => Weekday().ToString(CultureInfo.InvariantCulture),
                'u' => (Weekday() == 0 ? 7 : Weekday()).ToString(CultureInfo.InvariantCulture),
                _ => throw new FormatException($"%{flag} is not a format flag."),
            }
        );
    }

    void WriteTime(char flag, Duration time)
    {
        if (flag is 'Q' or 'q')
        {
            text.Append(flag == 'Q' ? time.Count().ToString(CultureInfo.InvariantCulture) : time.Unit.Suffix);
            return;
        }
        var parts = new DayTime(time);
        long hours = parts.Hours().Count();
        // Write the sign once, before the first part of the time.
        if (parts.IsNegative() && !hasSign)
            text.Append('-');
        hasSign = true;
        switch (flag)
        {
            case 'H':
                text.Append(Number(hours));
                break;
            case 'I':
                text.Append(Number((hours + 11) % 12 + 1));
                break;
            case 'M':
                text.Append(Number(parts.Minutes().Count()));
                break;
            case 'S':
                text.Append(parts.DescribeSeconds());
                break;
            case 'p':
                text.Append(hours % 24 < 12 ? "AM" : "PM");
                break;
        }
    }

    /// <summary>
    /// Writes the day of the year or the week. Weeks start on Sunday for %U, otherwise on Monday. %V, %G and %g follow ISO 8601.
    /// </summary>
    void WriteWeek(char flag, long days)
    {
        long year = fields.Year!.Value;
        int dayOfYear = (int)(days - CivilCalendar.ToDays(year, 1, 1));
        int fromMonday = (CivilCalendar.Weekday(days) + 6) % 7;
        // The ISO week belongs to the year of its Thursday.
        long thursday = days - fromMonday + 3;
        long isoYear = CivilCalendar.FromDays(thursday).Year;
        text.Append(
            flag switch
            {
                'j' => (dayOfYear + 1).ToString("000", CultureInfo.InvariantCulture),
                'U' => Number((dayOfYear + 7 - CivilCalendar.Weekday(days)) / 7),
                'W' => Number((dayOfYear + 7 - fromMonday) / 7),
                'V' => Number((thursday - CivilCalendar.ToDays(isoYear, 1, 1)) / 7 + 1),
                'G' => Texts.Year(isoYear),
                _ => Number(isoYear - 100 * CivilCalendar.FloorDivide(isoYear, 100)),
            }
        );
    }

    void WriteOffset(bool withColon)
    {
        var parts = new DayTime(fields.Offset ?? throw Missing('z'));
        text.Append(parts.IsNegative() ? '-' : '+');
        text.Append(Number(parts.Hours().Count())).Append(withColon ? ":" : "").Append(Number(parts.Minutes().Count()));
    }

    static string Number(long value) => value.ToString("00", CultureInfo.InvariantCulture);

    static FormatException Missing(char flag) => new($"The value does not support the format flag %{flag}.");
}
