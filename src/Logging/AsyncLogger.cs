namespace Logging;

/// <summary>
/// A logger whose callers only leave their records in the queue of a <see cref="WorkerPool"/>. With an error they wait until it
/// is written, but not again for one that they have waited for in the last second: what fails in every frame shall not slow the
/// frames down.
/// </summary>
public sealed class AsyncLogger(string name, WorkerPool pool, AsyncOverflowPolicy overflowPolicy, params IEnumerable<Sink> sinks)
    : Logger(name, sinks),
        IRecordTarget
{
    const int Spared = 1000;

    /// <summary>The texts that were waited for: the hash of each, in the place that it gives, and when that was.</summary>
    readonly (int Text, long Time)[] awaited = new (int, long)[64];

    public override void Flush()
    {
        pool.WaitUntilWritten();
        FlushSinks();
    }

    public override void Secure(ReadOnlySpan<byte> text)
    {
        if (IsDue(text))
            Flush();
    }

    protected override void Write(in LogRecord record)
    {
        if (!pool.TryAdd(this, record, overflowPolicy))
            base.Write(record);
        else if (record.Level >= Level.Critical || record.Level == Level.Err && IsDue(record.Text))
            Flush();
    }

    bool IsDue(ReadOnlySpan<byte> text)
    {
        var hash = new HashCode();
        hash.AddBytes(text);
        int code = hash.ToHashCode();
        long now = Environment.TickCount64;
        lock (awaited)
        {
            ref var last = ref awaited[code & (awaited.Length - 1)];
            if (last.Text == code && now - last.Time < Spared)
                return false;
            last = (code, now);
            return true;
        }
    }

    void IRecordTarget.Receive(in LogRecord record)
    {
        WriteToSinks(record);
        if (FlushesAfter(record.Level))
            pool.FlushWhenEmpty(this);
    }
}
