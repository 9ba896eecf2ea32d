using System.Collections.Immutable;

namespace Logging;

/// <summary>
/// A named logger with a list of sinks. This class writes on the calling thread; <see cref="AsyncLogger"/> writes on a worker
/// thread.
/// </summary>
public class Logger(string name, params IEnumerable<Sink> sinks)
{
    volatile Level level = Level.Info;
    volatile Level flushLevel = Level.Off;

    public string Name { get; } = name;

    /// <summary>Gets or sets the lowest level that is logged.</summary>
    public Level Level
    {
        get => level;
        set => level = value;
    }

    /// <summary>
    /// Gets or sets the lowest level at which a record flushes the sinks. Errors always flush the sinks, because they may be the
    /// last records before a crash.
    /// </summary>
    public Level FlushLevel
    {
        get => flushLevel;
        set => flushLevel = value;
    }

    public ImmutableArray<Sink> Sinks { get; set; } = [.. sinks];

    public bool ShouldLog(Level recordLevel) => recordLevel >= level;

    public void SetPattern(string pattern, PatternTimeType timeType = PatternTimeType.Local)
    {
        foreach (Sink sink in Sinks)
            sink.SetPattern(pattern, timeType);
    }

    /// <summary>Writes a text if the level is enabled.</summary>
    public void Log(Level recordLevel, ReadOnlySpan<char> text, string? file, int line, string? function)
    {
        if (!ShouldLog(recordLevel))
            return;
        var buffer = Utf8Buffer.Rent();
        buffer.Append(text);
        LogAndReturn(recordLevel, buffer, file, line, function);
    }

    public void Log(Level recordLevel, ReadOnlySpan<byte> text, SourceLocation location)
    {
        if (!ShouldLog(recordLevel))
            return;
        int threadId = Environment.CurrentManagedThreadId;
        Write(
            new LogRecord
            {
                Level = recordLevel,
                Utc = DateTime.UtcNow,
                ThreadId = threadId,
                Logger = Name,
                Location = location,
                Text = text,
                IsEcho = LogCallbacks.IsCallbackRunning && threadId == LogCallbacks.MainThreadId,
            }
        );
    }

    /// <summary>Writes the text in a rented buffer and returns the buffer to its pool.</summary>
    internal void LogAndReturn(Level recordLevel, Utf8Buffer buffer, string? file, int line, string? function)
    {
        int textEnd = buffer.Length;
        buffer.Append(file.AsSpan());
        int fileEnd = buffer.Length;
        buffer.Append(function.AsSpan());
        var bytes = buffer.Text;
        Log(recordLevel, bytes[..textEnd], new SourceLocation(bytes[textEnd..fileEnd], line, bytes[fileEnd..]));
        buffer.Return();
    }

    /// <summary>Writes all records logged so far to their files and streams.</summary>
    public virtual void Flush() => FlushSinks();

    /// <summary>
    /// Waits until a text that was just logged is written to its file. An <see cref="AsyncLogger"/> waits for the same text at
    /// most once per second.
    /// </summary>
    public virtual void EnsureWritten(ReadOnlySpan<byte> text) => Flush();

    protected virtual void Write(in LogRecord record)
    {
        WriteToSinks(record);
        if (ShouldFlushAfter(record.Level))
            FlushSinks();
    }

    protected bool ShouldFlushAfter(Level recordLevel) =>
        (recordLevel >= flushLevel || recordLevel >= Level.Err) && recordLevel != Level.Off;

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
            catch (Exception exception)
            {
                LogErrors.Report($"cannot write a record of \"{Name}\"", exception);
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
            catch (Exception exception)
            {
                LogErrors.Report($"cannot write records of \"{Name}\"", exception);
            }
        }
    }
}
