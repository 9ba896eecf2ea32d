using Engine;

namespace Tests;

/// <summary>What the engine's console log was told while this lives.</summary>
public sealed class LogCapture : IDisposable
{
    readonly List<LogRecord> records = [];

    public LogCapture() => Debug.Logged += Add;

    public IEnumerable<string> Errors => Of(LogKind.Error);
    public IEnumerable<string> Warnings => Of(LogKind.Warning);

    public void Dispose() => Debug.Logged -= Add;

    IEnumerable<string> Of(LogKind kind) => records.Where(record => record.kind == kind).Select(record => record.message);

    void Add(LogRecord record)
    {
        lock (records)
            records.Add(record);
    }
}
