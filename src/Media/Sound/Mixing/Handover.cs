namespace Engine.Sound;

/// <summary>Hands values from one thread to one other. Neither ever waits, and nothing is allocated.</summary>
/// <param name="size">A power of two.</param>
sealed class Handover<T>(int size)
    where T : struct
{
    readonly T[] items = new T[size];
    int written;
    int read;

    /// <summary>False when the other side has fallen so far behind that there is no room.</summary>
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
        // What was handed over is not kept alive here.
        place = default;
        Volatile.Write(ref read, read + 1);
        return true;
    }
}
