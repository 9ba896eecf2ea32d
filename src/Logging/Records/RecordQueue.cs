namespace Logging;

/// <summary>
/// A bounded, thread-safe queue of records. The reader removes all records in one step before it processes them, so writers only
/// wait while other writers copy a record. Chunks are reused.
/// </summary>
sealed class RecordQueue(int capacity)
{
    public enum Outcome
    {
        Added,
        Full,
        Closed,
    }

    // A spin lock, because it is held only while one record is copied.
    SpinLock gate = new(enableThreadOwnerTracking: false);
    RecordChunk? oldest;
    RecordChunk? newest;
    RecordChunk? freeChunks;
    int count;
    bool isClosed;

    /// <summary>
    /// Adds a record. If the queue is full, the policy decides whether the oldest record is dropped or <see cref="Outcome.Full"/>
    /// is returned. Without a policy, the queue exceeds its capacity.
    /// </summary>
    public Outcome Add(IRecordTarget target, in LogRecord record, AsyncOverflowPolicy? policy)
    {
        using var lockScope = new LockScope(ref gate);
        if (isClosed)
            return Outcome.Closed;
        if (count >= capacity && policy == AsyncOverflowPolicy.Block)
            return Outcome.Full;
        while (count >= capacity && policy == AsyncOverflowPolicy.OverrunOldest)
            DropOldest();
        if (newest is null || !newest.TryAdd(target, record))
        {
            RecordChunk chunk = GetFreeChunk(record);
            chunk.TryAdd(target, record);
            if (newest is null)
                oldest = chunk;
            else
                newest.Next = chunk;
            newest = chunk;
        }
        count++;
        return Outcome.Added;
    }

    /// <summary>
    /// Delivers all queued records in order. Returns false if the queue was empty. Only one thread may call this method at a
    /// time.
    /// </summary>
    public bool Deliver()
    {
        var first = TakeAll();
        for (var chunk = first; chunk is not null; )
        {
            chunk.Deliver();
            var next = chunk.Next;
            Recycle(chunk);
            chunk = next;
        }
        return first is not null;
    }

    /// <summary>Closes the queue if it is empty. Returns whether it is closed.</summary>
    public bool TryClose()
    {
        using var lockScope = new LockScope(ref gate);
        return isClosed = count == 0;
    }

    RecordChunk? TakeAll()
    {
        using var lockScope = new LockScope(ref gate);
        var firstChunk = oldest;
        oldest = newest = null;
        count = 0;
        return firstChunk;
    }

    void DropOldest()
    {
        oldest!.DropOldest();
        count--;
        if (!oldest.IsEmpty)
            return;
        RecordChunk emptyChunk = oldest;
        oldest = emptyChunk.Next;
        newest = oldest is null ? null : newest;
        AddFreeChunk(emptyChunk);
    }

    void Recycle(RecordChunk chunk)
    {
        using var lockScope = new LockScope(ref gate);
        AddFreeChunk(chunk);
    }

    void AddFreeChunk(RecordChunk chunk)
    {
        if (!chunk.HasDefaultSize)
        {
            chunk.Dispose();
            return;
        }
        chunk.Reset();
        chunk.Next = freeChunks;
        freeChunks = chunk;
    }

    RecordChunk GetFreeChunk(in LogRecord record)
    {
        if (freeChunks is not { } chunk || !chunk.HasCapacityFor(record))
            return new RecordChunk(record);
        freeChunks = chunk.Next;
        chunk.Next = null;
        return chunk;
    }

    readonly ref struct LockScope
    {
        readonly ref SpinLock gate;

        public LockScope(ref SpinLock gate)
        {
            this.gate = ref gate;
            bool isLocked = false;
            gate.Enter(ref isLocked);
        }

        public void Dispose() => gate.Exit(useMemoryBarrier: false);
    }
}
