namespace Modules.GameServer.Frames;

/// <summary>
/// A queue of bytes, which are written at the end and read from the start. The buffer reuses its memory: if it needs space, it
/// first moves the unread bytes to the front.
/// </summary>
sealed class ByteBuffer(int capacity = 16384)
{
    byte[] storage = new byte[capacity];
    int start;
    int end;

    public bool IsEmpty => start == end;

    public ReadOnlySpan<byte> Unread => storage.AsSpan(start, end - start);

    /// <summary>
    /// Returns free space for at least this many bytes. Then call <see cref="Commit"/> with the number of bytes written.
    /// </summary>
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
