using System.Collections.Concurrent;
using Engine;

namespace Tests;

/// <summary>Collects the messages that any thread writes to the engine's console log until the instance is disposed.</summary>
public sealed class LogCapture : IDisposable
{
    readonly ConcurrentQueue<LogRecord> records = [];

    public LogCapture() => Debug.Written += records.Enqueue;

    public IEnumerable<string> All => records.Select(record => record.message);
    public IEnumerable<string> Errors => GetMessages(LogKind.Error);
    public IEnumerable<string> Warnings => GetMessages(LogKind.Warning);

    public void Dispose() => Debug.Written -= records.Enqueue;

    IEnumerable<string> GetMessages(LogKind kind) =>
        records.Where(record => record.kind == kind).Select(record => record.message);
}
