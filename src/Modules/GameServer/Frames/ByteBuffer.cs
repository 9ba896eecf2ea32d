namespace Modules.GameServer.Frames;

/// <summary>
/// Bytes on their way: written at the end, read from the start. It keeps its memory, and moves what is unread to the front
/// before it takes more.
/// </summary>
sealed class ByteBuffer(int capacity = 16384)
{
    byte[] storage = new byte[capacity];
    int start;
    int end;

    public bool IsEmpty => start == end;

    public ReadOnlySpan<byte> Unread => storage.AsSpan(start, end - start);

    /// <summary>Room for at least so many bytes; <see cref="Commit"/> says how many were written.</summary>
    public Span<byte> Prepare(int count)
    {
        if (storage.Length - end < count)
        {
            int unread = end - start;
            byte[] target =
                storage.Length - unread >= count ? storage : new byte[Math.Max(storage.Length * 2, checked(unread + count))];
            storage.AsSpan(start, unread).CopyTo(target);
            (storage, start, end) = (target, 0, unread);
        }
        return storage.AsSpan(end);
    }

    public void Commit(int count) => end += count;

    public void Consume(int count)
    {
        start += count;
        if (start == end)
            start = end = 0;
    }

    public void Append(ReadOnlySpan<byte> data)
    {
        data.CopyTo(Prepare(data.Length));
        Commit(data.Length);
    }
}
