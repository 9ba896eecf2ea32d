namespace Logging;

/// <summary>
/// A logger whose callers only leave their records in the queue of a <see cref="WorkerPool"/>. With an error they wait until it
/// is written, but not again for one that they have waited for lately: what fails in every frame shall not slow the frames down.
/// </summary>
public sealed class AsyncLogger(string name, WorkerPool pool, AsyncOverflowPolicy overflowPolicy, params IEnumerable<Sink> sinks)
    : Logger(name, sinks),
        IRecordTarget
{
    /// <summary>The hashes of errors that were waited for, each in the place that it gives.</summary>
    readonly int[] awaited = new int[64];

    public override void Flush()
    {
        pool.WaitUntilWritten();
        FlushSinks();
    }

    protected override void Write(in LogRecord record)
    {
        if (!pool.TryAdd(this, record, overflowPolicy))
            base.Write(record);
        else if (record.Level >= Level.Critical || record.Level == Level.Err && IsNew(record.Text))
            Flush();
    }

    bool IsNew(ReadOnlySpan<byte> error)
    {
        var hash = new HashCode();
        hash.AddBytes(error);
        int code = hash.ToHashCode();
        return Interlocked.Exchange(ref awaited[code & (awaited.Length - 1)], code) != code;
    }

    void IRecordTarget.Receive(in LogRecord record)
    {
        WriteToSinks(record);
        if (FlushesAfter(record.Level))
            pool.FlushWhenEmpty(this);
    }
}
