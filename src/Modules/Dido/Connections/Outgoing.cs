using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>The data of a send call and the number of bytes already sent.</summary>
sealed class Outgoing
{
    /// <summary>
    /// The maximum number of segments that are passed to the socket at once. The socket accepts at most a few megabytes anyway.
    /// </summary>
    const int PiecesAtOnce = 64;

    [ThreadStatic]
    static List<ArraySegment<byte>>? batch;

    readonly ArraySegment<byte>[] pieces;
    int first;

    public Outgoing(Slice data)
    {
        pieces = [data.Segment];
        Size = data.Size;
    }

    public Outgoing(Stream data)
    {
        pieces = [.. data.Slices.Select(slice => slice.Segment)];
        Size = data.Size();
    }

    public long Size { get; }

    public long Sent { get; private set; }

    public bool Done => Sent == Size;

    /// <summary>Gets the next unsent segment, for channels that send one segment at a time.</summary>
    public ReadOnlyMemory<byte> Next => first < pieces.Length ? pieces[first] : default;

    /// <summary>Gets all data as one segment, as datagrams require.</summary>
    public ReadOnlyMemory<byte> Whole => pieces.Length == 1 ? pieces[0] : pieces.SelectMany(piece => piece).ToArray();

    /// <summary>Writes as much of the unsent data as a non-blocking socket accepts in one call.</summary>
    public SocketError Write(Socket socket)
    {
        int written;
        SocketError error;
        if (socket.SocketType == SocketType.Dgram)
            written = socket.Send(Whole.Span, SocketFlags.None, out error);
        else if (pieces.Length - first <= 1)
            written = socket.Send(Next.Span, SocketFlags.None, out error);
        else
        {
            batch ??= new(PiecesAtOnce);
            batch.AddRange(pieces.AsSpan(first, Math.Min(PiecesAtOnce, pieces.Length - first)));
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
        while (first < pieces.Length && pieces[first].Count <= written)
            written -= pieces[first++].Count;
        if (written > 0)
            pieces[first] = pieces[first][(int)written..];
    }
}
