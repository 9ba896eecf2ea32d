/*
 * Formats each record into a reused buffer and writes the line to the console stream in one call.
 * If color is on, a second buffer first receives the line with escape codes around the formatter's
 * colored range. Both buffers are shared between threads, so they are used only under the gate.
 */
namespace Logging;

/// <summary>Writes to standard output or standard error. On a terminal, the level can be colored.</summary>
public sealed class ConsoleSink : Sink
{
    /// <summary>
    /// Indexed by the numeric value of the level, so the order must match the enum.
    /// </summary>
    static readonly string[] colors = ["\e[37m", "\e[36m", "\e[32m", "\e[33m\e[1m", "\e[31m\e[1m", "\e[1m\e[41m", "\e[m"];

    readonly Stream stream;
    readonly bool isColored;
    readonly Utf8Buffer line = new();
    readonly Utf8Buffer coloredLine = new();

    public ConsoleSink(bool toError = false, bool colored = false)
    {
        stream = toError ? Console.OpenStandardError() : Console.OpenStandardOutput();
        bool isTerminal = !(toError ? Console.IsErrorRedirected : Console.IsOutputRedirected);
        // An unset TERM disables color even on a terminal.
        isColored = colored && isTerminal && Environment.GetEnvironmentVariable("TERM") is not (null or "" or "dumb");
    }

    public override void Write(in LogRecord record)
    {
        lock (Gate)
        {
            line.Clear();
            Formatter.Format(record, line);
            stream.Write(isColored ? ApplyColor(record.Level) : line.Text);
        }
    }

    /// <summary>
    /// The returned span points into a reused buffer and is valid only until the next record.
    /// </summary>
    ReadOnlySpan<byte> ApplyColor(Level level)
    {
        var (start, length) = Formatter.ColoredRange.GetOffsetAndLength(line.Length);
        if (length == 0)
            return line.Text;
        coloredLine.Clear();
        // With start 5 and length 4, a 20-byte line becomes 5 + color code + 4 + 3 + 11 bytes.
        coloredLine.Append(line.Text[..start]);
        coloredLine.Append(colors[(int)level].AsSpan());
        coloredLine.Append(line.Text.Slice(start, length));
        coloredLine.Append("\e[m"u8);
        coloredLine.Append(line.Text[(start + length)..]);
        return coloredLine.Text;
    }
}
