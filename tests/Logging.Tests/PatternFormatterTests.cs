/*
 * Formats one fixed record with different patterns and compares the decoded UTF-8 output with the
 * expected text. The tests go through Format, which varies only the formatter, the line number and
 * the message. The formatter ends each record with a line break, so the expected values add one.
 */
using System.Globalization;
using System.Text;
using Level = Ambrix.XLog.Level;

namespace Logging.Tests;

public class PatternFormatterTests
{
    /// <summary>
    /// The extra ticks of 100 ns make 0.1234567 s, so that %e, %f and %F give 123, 123456 and
    /// 123456700: digits are cut off, not rounded.
    /// </summary>
    static readonly DateTime utc = new DateTime(2031, 3, 5, 15, 4, 9, DateTimeKind.Utc).AddTicks(1_234_567);

    /// <summary>
    /// A width pads but does not shorten, so "%2l" still gives "warning"; a "!" after the width
    /// cuts, as in "%3!l". Since "!" alone is the function name, "%6!" pads "Run" to six
    /// characters, and in "%4!!" the first "!" cuts and the second is the flag. Unknown flags and a
    /// final "%" stay as they are.
    /// </summary>
    [Theory]
    [InlineData(
        "[%Y-%m-%d %H:%M:%S.%e] [%l] [client] [%s:%!:%#] [%n] %v",
        "[2031-03-05 15:04:09.123] [warning] [client] [a.cs:Run:42] [dev] hé {}"
    )]
    [InlineData("%+", "[2031-03-05 15:04:09.123] [dev] [warning] [a.cs:42] hé {}")]
    [InlineData("%@ %g %L %f %F %E", "/src/a.cs:42 /src/a.cs W 123456 123456700 1930489449")]
    [InlineData(
        "%a %A %b %B %C|%c|%D|%r|%R|%T|%z",
        "Wed Wednesday Mar March 31|Wed Mar 5 15:04:09 2031|03/05/31|03:04:09 PM|15:04|15:04:09|+00:00"
    )]
    [InlineData("<%10l><%-10l><%=10l><%3!l><%-3!l><%2l>", "<   warning><warning   >< warning  ><war><war><warning>")]
    [InlineData("<%6!><%4!!>", "<   Run>< Run>")]
    [InlineData("100%% %q %8q é%", "100% %q %q é")]
    public void PatternFlagsAreReplaced(string pattern, string expected)
    {
        Assert.Equal(expected + "\n", Format(new PatternFormatter(pattern, PatternTimeType.Utc), line: 42));
    }

    [Fact]
    public void UnknownSourceLocationIsOmitted()
    {
        Assert.Equal("[::] hé {}\n", Format(new PatternFormatter("[%s:%!:%#] %v"), line: 0));
        Assert.Equal("[dev] [warning] hé {}\n", Format(new PatternFormatter("%+"), line: 0)[26..]);
    }

    [Fact]
    public void TimestampsUseLocalTimeByDefault()
    {
        string expected = utc.ToLocalTime().ToString("yyyy-MM-dd HH", CultureInfo.InvariantCulture);
        Assert.Equal(expected + "\n", Format(new PatternFormatter("%Y-%m-%d %H"), line: 1));
    }

    /// <summary>
    /// Messages can contain text from servers and other players, so they must not control the terminal. A null character would
    /// also make search tools treat the log as a binary file.
    /// </summary>
    [Theory]
    [InlineData("Traceback:\n\ta\r\n", "Traceback:\n\ta\r\n")]
    [InlineData("\e[2J\0\a\u009b31m\u007f é", "\\x1b[2J\\0\\x07\\x9b31m\\x7f é")]
    [InlineData("100 %\rforged", "100 %\\rforged")]
    public void ControlCharactersAreEscaped(string text, string expected)
    {
        Assert.Equal(expected + "\n", Format(new PatternFormatter("%v"), line: 1, text));
        Assert.Equal(expected, Printable.Message(text));
        // Message keeps tabs and line breaks, but Escape must replace these as well.
        Assert.DoesNotContain(Printable.Escape(text), char.IsControl);
    }

    static string Format(PatternFormatter formatter, int line, string text = "hé {}")
    {
        var buffer = new Utf8Buffer();
        var record = new LogRecord
        {
            Level = Level.Warn,
            Utc = utc,
            ThreadId = 7,
            Logger = "dev",
            Location = new SourceLocation("/src/a.cs"u8, line, "Run"u8),
            Text = Encoding.UTF8.GetBytes(text),
        };
        formatter.Format(record, buffer);
        return Encoding.UTF8.GetString(buffer.Text);
    }
}
