using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>The data of a send call and the number of bytes already sent.</summary>
sealed class SendBuffer
{
    /// <summary>
    /// The maximum number of segments that are passed to the socket at once. The socket accepts at most a few megabytes anyway.
    /// </summary>
    const int MaxBatchSegments = 64;

    [ThreadStatic]
    static List<ArraySegment<byte>>? batch;

    readonly ArraySegment<byte>[] segments;
    int nextIndex;

    public SendBuffer(Slice data)
    {
        segments = [data.Segment];
        Size = data.Size;
    }

    public SendBuffer(Stream data)
    {
        segments = [.. data.Slices.Select(slice => slice.Segment)];
        Size = data.Size();
    }

    public long Size { get; }

    public long Sent { get; private set; }

    public bool IsComplete => Sent == Size;

    /// <summary>Gets the next unsent segment, for channels that send one segment at a time.</summary>
    public ReadOnlyMemory<byte> NextSegment => nextIndex < segments.Length ? segments[nextIndex] : default;

    /// <summary>Gets all data as one segment, as datagrams require.</summary>
    public ReadOnlyMemory<byte> AllData => segments.Length == 1 ? segments[0] : segments.SelectMany(segment => segment).ToArray();

    /// <summary>Writes as much of the unsent data as a non-blocking socket accepts in one call.</summary>
    public SocketError Write(Socket socket)
    {
        int written;
        SocketError error;
        if (socket.SocketType == SocketType.Dgram)
            written = socket.Send(AllData.Span, SocketFlags.None, out error);
        else if (segments.Length - nextIndex <= 1)
            written = socket.Send(NextSegment.Span, SocketFlags.None, out error);
        else
        {
            batch ??= new(MaxBatchSegments);
            batch.AddRange(segments.AsSpan(nextIndex, Math.Min(MaxBatchSegments, segments.Length - nextIndex)));
            written = socket.Send(batch, SocketFlags.None, out error);
            batch.Clear();
        }
        if (error == SocketError.Success)
            Advance(written);
        return error;
    }

    public void Advance(long written)
    {
        Sent += written;
        while (nextIndex < segments.Length && segments[nextIndex].Count <= written)
            written -= segments[nextIndex++].Count;
        if (written > 0)
            segments[nextIndex] = segments[nextIndex][(int)written..];
    }
}
