namespace Engine.Sound;

/// <summary>
/// A lock-free queue with one writing and one reading thread. Neither thread ever waits, and no memory is allocated.
/// </summary>
/// <param name="size">The capacity. It must be a power of two.</param>
sealed class Handover<T>(int size)
    where T : struct
{
    readonly T[] items = new T[size];
    int written;
    int read;

    /// <summary>Adds an item. Returns false if the queue is full.</summary>
    public bool TryWrite(in T item)
    {
        if (written - Volatile.Read(ref read) == items.Length)
            return false;
        items[written & (items.Length - 1)] = item;
        Volatile.Write(ref written, written + 1);
        return true;
    }

    public bool TryRead(out T item)
    {
        if (Volatile.Read(ref written) == read)
        {
            item = default;
            return false;
        }
        ref T place = ref items[read & (items.Length - 1)];
        item = place;
        // Clear the slot, so that it does not keep objects alive.
        place = default;
        Volatile.Write(ref read, read + 1);
        return true;
    }
}
