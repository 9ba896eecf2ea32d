namespace Logging;

/// <summary>One record on its way to the sinks. Its texts are UTF-8 and only lent for the time of the call.</summary>
public readonly ref struct LogRecord
{
    public required Level Level { get; init; }
    public required DateTime Utc { get; init; }
    public required int ThreadId { get; init; }
    public required string Logger { get; init; }
    public required SourceLocation Place { get; init; }
    public required ReadOnlySpan<byte> Text { get; init; }

    /// <summary>It comes of hearing of another record, so whoever hears of records must not hear of it: that would have no end.</summary>
    public bool IsEcho { get; init; }

    internal int TextsLength => Text.Length + Place.File.Length + Place.Function.Length;
}

/// <summary>Where a record goes that has waited in a queue.</summary>
interface IRecordTarget
{
    string Name { get; }

    void Receive(in LogRecord record);
}
