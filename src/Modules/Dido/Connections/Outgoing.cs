using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>The bytes of one send call on their way out, and how many of them have left.</summary>
sealed class Outgoing
{
    readonly Slice single;
    readonly List<ArraySegment<byte>>? pieces;

    public Outgoing(Slice data)
    {
        single = data;
        Size = data.Size;
    }

    public Outgoing(Stream data)
    {
        Size = data.Size();
        if (data.Slices.Take(2).Count() < 2)
            single = data.Peek();
        else
            pieces = [.. data.Slices.Select(slice => slice.Segment)];
    }

    public long Size { get; }

    public long Sent { get; private set; }

    public bool Done => Sent == Size;

    /// <summary>Writes once to a socket that does not block.</summary>
    public SocketError Write(Socket socket)
    {
        int written =
            pieces == null
                ? socket.Send(single.Span[(int)Sent..], SocketFlags.None, out var error)
                : socket.Send(pieces, SocketFlags.None, out error);
        if (error == SocketError.Success)
            Advance(written);
        return error;
    }

    /// <summary>All of it in one piece, as a datagram needs it.</summary>
    public ReadOnlyMemory<byte> Whole => pieces == null ? single.Memory : pieces.SelectMany(piece => piece).ToArray();

    /// <summary>What is left, piece by piece, for a stream that takes one at a time.</summary>
    public ReadOnlyMemory<byte> Next => pieces == null ? single.Memory[(int)Sent..] : pieces[0];

    public void Advance(long written)
    {
        Sent += written;
        if (pieces == null)
            return;
        int whole = 0;
        while (whole < pieces.Count && pieces[whole].Count <= written)
            written -= pieces[whole++].Count;
        pieces.RemoveRange(0, whole);
        if (written > 0)
            pieces[0] = pieces[0][(int)written..];
    }
}
