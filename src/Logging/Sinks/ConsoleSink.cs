namespace Logging;

/// <summary>Writes to standard output or standard error. On a terminal, the level can be colored.</summary>
public sealed class ConsoleSink : Sink
{
    static readonly string[] colours = ["\e[37m", "\e[36m", "\e[32m", "\e[33m\e[1m", "\e[31m\e[1m", "\e[1m\e[41m", "\e[m"];

    readonly Stream stream;
    readonly bool isColoured;
    readonly Utf8Buffer line = new();
    readonly Utf8Buffer colouredLine = new();

    public ConsoleSink(bool toError = false, bool coloured = false)
    {
        stream = toError ? Console.OpenStandardError() : Console.OpenStandardOutput();
        bool isTerminal = !(toError ? Console.IsErrorRedirected : Console.IsOutputRedirected);
        isColoured = coloured && isTerminal && Environment.GetEnvironmentVariable("TERM") is not (null or "" or "dumb");
    }

    public override void Write(in LogRecord record)
    {
        lock (Gate)
        {
            line.Clear();
            Formatter.Format(record, line);
            stream.Write(isColoured ? Colour(record.Level) : line.Text);
        }
    }

    ReadOnlySpan<byte> Colour(Level level)
    {
        var (start, length) = Formatter.Coloured.GetOffsetAndLength(line.Length);
        if (length == 0)
            return line.Text;
        colouredLine.Clear();
        colouredLine.Append(line.Text[..start]);
        colouredLine.Append(colours[(int)level].AsSpan());
        colouredLine.Append(line.Text.Slice(start, length));
        colouredLine.Append("\e[m"u8);
        colouredLine.Append(line.Text[(start + length)..]);
        return colouredLine.Text;
    }
}
