/*
 * Turns log records into text lines in a buffer that the caller supplies. The pattern is parsed
 * once, when the formatter is created; Format then walks the parts, copies literal text and passes
 * flags to Append. Append writes simple values itself and hands source locations, elapsed times
 * and clock values to helpers, while compound flags come back to it through AppendFlags. State
 * carries over between calls: the clock values of the current second and the time of the previous
 * record, so elapsed times depend on the order in which this instance formats records.
 */
namespace Logging;

/// <summary>
/// Formats records as lines. A pattern contains text and flags such as %l for the level or %v for the message. Flags can have a
/// width: "%8l" aligns right, "%-8l" left, "%=8l" centers, and "%8!l" also truncates.
/// </summary>
/// <remarks>Not thread-safe: the formatter caches the local time of the current second.</remarks>
public sealed class PatternFormatter(string pattern = "%+", PatternTimeType timeType = PatternTimeType.Local)
{
    /// <summary>
    /// The numeric value of a level is the index, so the order must match the values of Level.
    /// </summary>
    static readonly string[] levelNames = ["trace", "debug", "info", "warning", "error", "critical", "off"];

    readonly PatternPart[] parts = PatternPart.Parse(pattern);
    /// <summary>
    /// No record can fall in this second, so the first call always fills the cache.
    /// </summary>
    long cachedSecond = long.MinValue;
    TimeSpan utcOffset;
    DateTime time;
    /// <summary>
    /// Until a record is formatted, elapsed times count from the creation of the formatter.
    /// </summary>
    DateTime lastRecordTime = DateTime.UtcNow;
    int colorStart;

    /// <summary>
    /// Gets the range between %^ and %$ in the last formatted line. Terminals show it in the color of the level.
    /// </summary>
    public Range ColoredRange { get; private set; }

    /// <summary>Appends the formatted record and a line break.</summary>
    public void Format(in LogRecord record, Utf8Buffer line)
    {
        // Records at 14:07:09.250 and 14:07:09.900 give the same number, so the second one reuses
        // the offset and local time and skips the time zone lookup.
        long now = record.Utc.Ticks / TimeSpan.TicksPerSecond;
        if (now != cachedSecond)
        {
            cachedSecond = now;
            utcOffset = timeType == PatternTimeType.Utc ? default : TimeZoneInfo.Local.GetUtcOffset(record.Utc);
            time = record.Utc + utcOffset;
        }
        // Without this reset, a line whose pattern has no %$ would keep the range of an earlier
        // line.
        ColoredRange = default;
        foreach (ref readonly PatternPart part in parts.AsSpan())
        {
            if (part.Text is { } text)
            {
                line.Append(text);
                continue;
            }
            // The width applies to everything the flag appends from here on, so %+ or %T is padded
            // as a whole.
            int start = line.Length;
            Append(part.Flag, record, line);
            if (part.Width > 0)
                part.ApplyWidth(line, start);
        }
        line.Append((byte)'\n');
        // Set only after all parts are done, so that several elapsed-time flags in one line
        // measure from the same previous record.
        lastRecordTime = record.Utc;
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
                line.Append(levelNames[(int)record.Level].AsSpan());
                break;
            case 'L':
                line.Append((byte)char.ToUpperInvariant(levelNames[(int)record.Level][0]));
                break;
            case 't':
                line.AppendValue(record.ThreadId);
                break;
            case 'P':
                line.AppendValue(Environment.ProcessId);
                break;
            case '^':
                colorStart = line.Length;
                break;
            case '$':
                // The offsets count from the start of the buffer, not from the start of this
                // record.
                ColoredRange = colorStart..line.Length;
                break;
            case '+':
                AppendDefaultFormat(record, line);
                break;
            case '@' or 's' or 'g' or '#' or '!':
                AppendLocation(flag, record.Location, line);
                break;
            case 'u' or 'i' or 'o' or 'O':
                AppendElapsed(flag, record.Utc, line);
                break;
            default:
                // Flags without a case here or in AppendTime append nothing.
                AppendTime(flag, record, line);
                break;
        }
    }

    void AppendDefaultFormat(in LogRecord record, Utf8Buffer line)
    {
        AppendFlags("[Y-m-d H:M:S.e] ", record, line);
        if (record.Logger.Length > 0)
            AppendFlags("[n] ", record, line);
        // The brackets stay outside the colored range: for "[info]" it covers only "info".
        AppendFlags("[^l$] ", record, line);
        if (record.Location.Line != 0)
            AppendFlags("[s:#] ", record, line);
        Printable.Append(line, record.Text);
    }

    static void AppendLocation(char flag, SourceLocation location, Utf8Buffer line)
    {
        if (location.Line == 0)
            return;
        // "src/Logging/Logger.cs" becomes "Logger.cs". Without a slash, LastIndexOf returns -1 and
        // the slice starts at 0, which keeps the whole name.
        if (flag == 's')
            line.Append(location.File[(location.File.LastIndexOf((byte)'/') + 1)..]);
        if (flag is '@' or 'g')
            line.Append(location.File);
        if (flag == '@')
            line.Append((byte)':');
        if (flag is '@' or '#')
            line.AppendValue(location.Line);
        if (flag == '!')
            line.Append(location.Function);
    }

    void AppendElapsed(char flag, DateTime utc, Utf8Buffer line)
    {
        // The difference is negative if the clock was set back or if threads deliver records out
        // of order; it then counts as zero.
        long ticks = Math.Max(0, (utc - lastRecordTime).Ticks);
        // Divisions drop the remainder: 15,000 ticks (1.5 ms) give 1,500,000 for u, 1500 for i, 1
        // for o and 0 for O.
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
        // Taken from the record, because the cached time holds the fraction of the first record in
        // its second. For 421,234 ticks, e gets 42, f gets 42,123 and F gets 42,123,400.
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
                // Maps hours to 1 through 12: 0 gives 12, 12 gives 12, and 13 gives 1.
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
                // Counts from the UTC time, so the time zone setting does not change it.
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
                AppendFlags("m/d/C", record, line);
                break;
            case 'r':
                AppendFlags("I:M:S p", record, line);
                break;
            case 'R':
                AppendFlags("H:M", record, line);
                break;
            case 'T' or 'X':
                AppendFlags("H:M:S", record, line);
                break;
            case 'z':
                // Custom TimeSpan formats leave out the sign, so it is written separately: an
                // offset of minus five and a half hours gives "-" and then "05:30".
                line.Append(utcOffset < TimeSpan.Zero ? (byte)'-' : (byte)'+');
                line.AppendValue(utcOffset, "hh\\:mm");
                break;
        }
    }

    /// <summary>Appends the values of a sequence of flags. Other characters are copied.</summary>
    void AppendFlags(string flags, in LogRecord record, Utf8Buffer line)
    {
        // The strings passed here contain no compound flags, so the recursion through Append ends.
        // Copied characters are cast to a single byte and must therefore be ASCII.
        foreach (char flag in flags)
        {
            if (PatternPart.IsFlag(flag))
                Append(flag, record, line);
            else
                line.Append((byte)flag);
        }
    }
}
