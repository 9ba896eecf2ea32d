namespace Logging;

/// <summary>
/// Formats records as lines. A pattern contains text and flags such as %l for the level or %v for the message. Flags can have a
/// width: "%8l" aligns right, "%-8l" left, "%=8l" centers, and "%8!l" also truncates.
/// </summary>
/// <remarks>Not thread-safe: the formatter caches the date of the current second.</remarks>
public sealed class PatternFormatter(string pattern = "%+", PatternTimeType timeType = PatternTimeType.Local)
{
    static readonly string[] levels = ["trace", "debug", "info", "warning", "error", "critical", "off"];

    readonly PatternPart[] parts = PatternPart.Parse(pattern);
    long second = long.MinValue;
    TimeSpan offset;
    DateTime time;
    DateTime lastRecord = DateTime.UtcNow;
    int colourStart;

    /// <summary>
    /// Gets the range between %^ and %$ in the last formatted line. Terminals show it in the color of the level.
    /// </summary>
    public Range Coloured { get; private set; }

    /// <summary>Appends the formatted record and a line break.</summary>
    public void Format(in LogRecord record, Utf8Buffer line)
    {
        long now = record.Utc.Ticks / TimeSpan.TicksPerSecond;
        if (now != second)
        {
            second = now;
            offset = timeType == PatternTimeType.Utc ? default : TimeZoneInfo.Local.GetUtcOffset(record.Utc);
            time = record.Utc + offset;
        }
        Coloured = default;
        foreach (ref readonly PatternPart part in parts.AsSpan())
        {
            if (part.Text is { } text)
            {
                line.Append(text);
                continue;
            }
            int start = line.Length;
            Append(part.Flag, record, line);
            if (part.Width > 0)
                part.Fit(line, start);
        }
        line.Append((byte)'\n');
        lastRecord = record.Utc;
    }

    void Append(char flag, in LogRecord record, Utf8Buffer line)
    {
        switch (flag)
        {
            case 'v':
                Printable.Append(line, record.Text);
                break;
            case 'n':
                line.Append(record.Logger.AsSpan());
                break;
            case 'l':
                line.Append(levels[(int)record.Level].AsSpan());
                break;
            case 'L':
                line.Append((byte)char.ToUpperInvariant(levels[(int)record.Level][0]));
                break;
            case 't':
                line.AppendValue(record.ThreadId);
                break;
            case 'P':
                line.AppendValue(Environment.ProcessId);
                break;
            case '^':
                colourStart = line.Length;
                break;
            case '$':
                Coloured = colourStart..line.Length;
                break;
            case '+':
                AppendEverything(record, line);
                break;
            case '@' or 's' or 'g' or '#' or '!':
                AppendPlace(flag, record.Place, line);
                break;
            case 'u' or 'i' or 'o' or 'O':
                AppendElapsed(flag, record.Utc, line);
                break;
            default:
                AppendTime(flag, record, line);
                break;
        }
    }

    void AppendEverything(in LogRecord record, Utf8Buffer line)
    {
        AppendEach("[Y-m-d H:M:S.e] ", record, line);
        if (record.Logger.Length > 0)
            AppendEach("[n] ", record, line);
        AppendEach("[^l$] ", record, line);
        if (record.Place.Line != 0)
            AppendEach("[s:#] ", record, line);
        Printable.Append(line, record.Text);
    }

    static void AppendPlace(char flag, SourceLocation place, Utf8Buffer line)
    {
        if (place.Line == 0)
            return;
        if (flag == 's')
            line.Append(place.File[(place.File.LastIndexOf((byte)'/') + 1)..]);
        if (flag is '@' or 'g')
            line.Append(place.File);
        if (flag == '@')
            line.Append((byte)':');
        if (flag is '@' or '#')
            line.AppendValue(place.Line);
        if (flag == '!')
            line.Append(place.Function);
    }

    void AppendElapsed(char flag, DateTime utc, Utf8Buffer line)
    {
        long ticks = Math.Max(0, (utc - lastRecord).Ticks);
        line.AppendValue(
            flag switch
            {
                'u' => ticks * TimeSpan.NanosecondsPerTick,
                'i' => ticks / TimeSpan.TicksPerMicrosecond,
                'o' => ticks / TimeSpan.TicksPerMillisecond,
                _ => ticks / TimeSpan.TicksPerSecond,
            }
        );
    }

    void AppendTime(char flag, in LogRecord record, Utf8Buffer line)
    {
        long fraction = record.Utc.Ticks % TimeSpan.TicksPerSecond;
        switch (flag)
        {
            case 'Y':
                line.AppendDigits(time.Year, 4);
                break;
            case 'C':
                line.AppendDigits(time.Year, 2);
                break;
            case 'm':
                line.AppendDigits(time.Month, 2);
                break;
            case 'd':
                line.AppendDigits(time.Day, 2);
                break;
            case 'H':
                line.AppendDigits(time.Hour, 2);
                break;
            case 'I':
                line.AppendDigits((time.Hour + 11) % 12 + 1, 2);
                break;
            case 'M':
                line.AppendDigits(time.Minute, 2);
                break;
            case 'S':
                line.AppendDigits(time.Second, 2);
                break;
            case 'e':
                line.AppendDigits(fraction / TimeSpan.TicksPerMillisecond, 3);
                break;
            case 'f':
                line.AppendDigits(fraction / TimeSpan.TicksPerMicrosecond, 6);
                break;
            case 'F':
                line.AppendDigits(fraction * TimeSpan.NanosecondsPerTick, 9);
                break;
            case 'E':
                line.AppendValue((record.Utc - DateTime.UnixEpoch).Ticks / TimeSpan.TicksPerSecond);
                break;
            case 'p':
                line.Append(time.Hour < 12 ? "AM"u8 : "PM"u8);
                break;
            case 'a':
                line.AppendValue(time, "ddd");
                break;
            case 'A':
                line.AppendValue(time, "dddd");
                break;
            case 'b' or 'h':
                line.AppendValue(time, "MMM");
                break;
            case 'B':
                line.AppendValue(time, "MMMM");
                break;
            case 'c':
                line.AppendValue(time, "ddd MMM d HH:mm:ss yyyy");
                break;
            case 'D' or 'x':
                AppendEach("m/d/C", record, line);
                break;
            case 'r':
                AppendEach("I:M:S p", record, line);
                break;
            case 'R':
                AppendEach("H:M", record, line);
                break;
            case 'T' or 'X':
                AppendEach("H:M:S", record, line);
                break;
            case 'z':
                line.Append(offset < TimeSpan.Zero ? (byte)'-' : (byte)'+');
                line.AppendValue(offset, "hh\\:mm");
                break;
        }
    }

    /// <summary>Appends a sequence of flags; other characters are copied.</summary>
    void AppendEach(string flags, in LogRecord record, Utf8Buffer line)
    {
        foreach (char flag in flags)
        {
            if (PatternPart.IsFlag(flag))
                Append(flag, record, line);
            else
                line.Append((byte)flag);
        }
    }
}
