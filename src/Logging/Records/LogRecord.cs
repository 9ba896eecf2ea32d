namespace Logging;

/// <summary>A log record that is passed to the sinks. Its texts are UTF-8 and only valid during the call.</summary>
public readonly ref struct LogRecord
{
    public required Level Level { get; init; }
    public required DateTime Utc { get; init; }
    public required int ThreadId { get; init; }
    public required string Logger { get; init; }
    public required SourceLocation Location { get; init; }
    public required ReadOnlySpan<byte> Text { get; init; }

    /// <summary>
    /// Gets whether the record was written by a log callback. Callbacks do not receive such records, which prevents endless
    /// loops.
    /// </summary>
    public bool IsEcho { get; init; }

    internal int TextsLength => Text.Length + Location.File.Length + Location.Function.Length;
}

/// <summary>The receiver of a queued record.</summary>
interface IRecordTarget
{
    string Name { get; }

    void Receive(in LogRecord record);
}
