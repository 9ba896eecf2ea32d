namespace Logging;

/// <summary>
/// A logger that queues its records for a <see cref="WorkerPool"/>. After an error, the calling thread waits until the record is
/// written, but at most once per second for the same text, so that an error in every frame does not slow down the game. After a
/// critical error, the calling thread always waits.
/// </summary>
public sealed class AsyncLogger(string name, WorkerPool pool, AsyncOverflowPolicy overflowPolicy, params IEnumerable<Sink> sinks)
    : Logger(name, sinks),
        IRecordTarget
{
    const int RepeatInterval = 1000;

    /// <summary>
    /// A hash table of the texts for which a thread recently waited. Each entry has the hash code of a text and the time of the
    /// wait in milliseconds.
    /// </summary>
    readonly (int Text, long Time)[] recentTexts = new (int, long)[64];

    public override void Flush()
    {
        pool.WaitUntilWritten();
        FlushSinks();
    }

    public override void EnsureWritten(ReadOnlySpan<byte> text)
    {
        if (ShouldWaitFor(text))
            Flush();
    }

    protected override void Write(in LogRecord record)
    {
        if (!pool.TryAdd(this, record, overflowPolicy))
            base.Write(record);
        else if (record.Level >= Level.Critical || record.Level == Level.Err && ShouldWaitFor(record.Text))
            Flush();
    }

    bool ShouldWaitFor(ReadOnlySpan<byte> text)
    {
        var hash = new HashCode();
        hash.AddBytes(text);
        int hashCode = hash.ToHashCode();
        long now = Environment.TickCount64;
        lock (recentTexts)
        {
            ref var entry = ref recentTexts[hashCode & (recentTexts.Length - 1)];
            if (entry.Text == hashCode && now - entry.Time < RepeatInterval)
                return false;
            entry = (hashCode, now);
            return true;
        }
    }

    void IRecordTarget.Receive(in LogRecord record)
    {
        WriteToSinks(record);
        if (ShouldFlushAfter(record.Level))
            pool.FlushWhenEmpty(this);
    }
}
