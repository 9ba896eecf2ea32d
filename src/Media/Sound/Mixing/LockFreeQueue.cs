namespace Engine.Sound;

/// <summary>
/// A lock-free queue with one writing and one reading thread. Neither thread ever waits, and no memory is allocated.
/// </summary>
/// <param name="capacity">The maximum number of items. It must be a power of two.</param>
sealed class LockFreeQueue<T>(int capacity)
    where T : struct
{
    readonly T[] items = new T[capacity];
    int writeCount;
    int readCount;

    /// <summary>Adds an item. Returns false if the queue is full.</summary>
    public bool TryWrite(in T item)
    {
        if (writeCount - Volatile.Read(ref readCount) == items.Length)
            return false;
        items[writeCount & (items.Length - 1)] = item;
        Volatile.Write(ref writeCount, writeCount + 1);
        return true;
    }

    public bool TryRead(out T item)
    {
        if (Volatile.Read(ref writeCount) == readCount)
        {
            item = default;
            return false;
        }
        ref T slot = ref items[readCount & (items.Length - 1)];
        item = slot;
        // Clear the slot, so that it does not keep objects alive.
        slot = default;
        Volatile.Write(ref readCount, readCount + 1);
        return true;
    }
}
