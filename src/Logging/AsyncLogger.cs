namespace Logging;

/// <summary>
/// A logger whose callers only leave their records in the queue of a <see cref="WorkerPool"/>. With an error they wait until it
/// is written.
/// </summary>
public sealed class AsyncLogger(string name, WorkerPool pool, AsyncOverflowPolicy overflowPolicy, params IEnumerable<Sink> sinks)
    : Logger(name, sinks),
        IRecordTarget
{
    public override void Flush()
    {
        pool.WaitUntilWritten();
        FlushSinks();
    }

    protected override void Write(in LogRecord record)
    {
        if (!pool.TryAdd(this, record, overflowPolicy))
            base.Write(record);
        else if (record.Level >= Level.Err)
            Flush();
    }

    void IRecordTarget.Receive(in LogRecord record)
    {
        WriteToSinks(record);
        if (FlushesAfter(record.Level))
            pool.FlushWhenEmpty(this);
    }
}
