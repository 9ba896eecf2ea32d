using System.Collections.Immutable;

namespace Logging;

/// <summary>
/// A named source of records with the sinks that they go to. This one writes on the caller's thread;
/// <see cref="AsyncLogger"/> leaves that to a worker.
/// </summary>
public class Logger(string name, params IEnumerable<Sink> sinks)
{
    volatile Level level = Level.Info;
    volatile Level flushLevel = Level.Off;

    public string Name { get; } = name;

    /// <summary>Records below this level cost one comparison and leave no trace.</summary>
    public Level Level
    {
        get => level;
        set => level = value;
    }

    /// <summary>
    /// The sinks are flushed after a record of this level or above, and in any case after an error: it may be the last record
    /// before a crash.
    /// </summary>
    public Level FlushLevel
    {
        get => flushLevel;
        set => flushLevel = value;
    }

    public ImmutableArray<Sink> Sinks { get; set; } = [.. sinks];

    public bool ShouldLog(Level at) => at >= level;

    public void SetPattern(string pattern, PatternTimeType timeType = PatternTimeType.Local)
    {
        foreach (Sink sink in Sinks)
            sink.SetPattern(pattern, timeType);
    }

    /// <summary>Writes a text as it stands, when the logger admits the level.</summary>
    public void Log(Level at, ReadOnlySpan<char> text, string? file, int line, string? function)
    {
        if (!ShouldLog(at))
            return;
        var buffer = Utf8Buffer.Rent();
        buffer.Append(text);
        LogAndReturn(at, buffer, file, line, function);
    }

    public void Log(Level at, ReadOnlySpan<byte> text, SourceLocation place)
    {
        if (!ShouldLog(at))
            return;
        int thread = Environment.CurrentManagedThreadId;
        Write(
            new LogRecord
            {
                Level = at,
                Utc = DateTime.UtcNow,
                ThreadId = thread,
                Logger = Name,
                Place = place,
                Text = text,
                IsEcho = LogCallbacks.IsTelling && thread == LogCallbacks.MainThreadId,
            }
        );
    }

    /// <summary>Writes the text of a rented buffer and gives the buffer back.</summary>
    internal void LogAndReturn(Level at, Utf8Buffer buffer, string? file, int line, string? function)
    {
        int textEnd = buffer.Length;
        buffer.Append(file.AsSpan());
        int fileEnd = buffer.Length;
        buffer.Append(function.AsSpan());
        var bytes = buffer.Text;
        Log(at, bytes[..textEnd], new SourceLocation(bytes[textEnd..fileEnd], line, bytes[fileEnd..]));
        buffer.Return();
    }

    /// <summary>Returns once everything logged so far has left the process.</summary>
    public virtual void Flush() => FlushSinks();

    /// <summary>
    /// Has a text that was just logged be in the file when the call returns, as errors are: it may be the last one before a crash.
    /// </summary>
    public virtual void Secure(ReadOnlySpan<byte> text) => Flush();

    protected virtual void Write(in LogRecord record)
    {
        WriteToSinks(record);
        if (FlushesAfter(record.Level))
            FlushSinks();
    }

    protected bool FlushesAfter(Level at) => (at >= flushLevel || at >= Level.Err) && at != Level.Off;

    protected void WriteToSinks(in LogRecord record)
    {
        foreach (Sink sink in Sinks)
        {
            if (record.Level < sink.Level)
                continue;
            try
            {
                sink.Write(record);
            }
            catch (Exception fault)
            {
                LogFaults.Report($"a record of \"{Name}\" is lost", fault);
            }
        }
    }

    internal void FlushSinks()
    {
        foreach (Sink sink in Sinks)
        {
            try
            {
                sink.Flush();
            }
            catch (Exception fault)
            {
                LogFaults.Report($"records of \"{Name}\" are lost", fault);
            }
        }
    }
}
