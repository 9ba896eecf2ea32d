using System.Diagnostics.CodeAnalysis;
using System.Net;
using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>The channel between a UDP server and one of its peers. All peers share the server's socket.</summary>
sealed class UdpPeer(UdpPort port, SocketAddress address, IChannelUser user) : IChannel
{
    /// <summary>
    /// The maximum number of datagrams that wait for a connection that is not reading. Further datagrams are dropped, as UDP
    /// permits.
    /// </summary>
    const int MaxPending = 64;

    readonly Queue<byte[]> pending = new();
    Memory<byte> target;
    bool receiving;
    Outgoing? sending;
    bool closed;

    public SocketAddress Address => address;

    public void Deliver(ReadOnlySpan<byte> datagram)
    {
        if (!receiving)
        {
            Store(datagram);
            return;
        }
        receiving = false;
        // A datagram that is larger than the buffer is truncated, as with a separate socket.
        int size = Math.Min(datagram.Length, target.Length);
        datagram[..size].CopyTo(target.Span);
        user.OnReceived(default, size);
    }

    public void Receive(Memory<byte> target)
    {
        this.target = target;
        receiving = true;
        if (pending.Count > 0)
            DeliverLater();
    }

    /// <summary>Stores a datagram that arrives while a connection blocks the event loop.</summary>
    public void Keep(ReadOnlySpan<byte> datagram)
    {
        bool isFirst = pending.Count == 0;
        Store(datagram);
        // The following reads deliver the other datagrams.
        if (receiving && isFirst)
            DeliverLater();
    }

    /// <summary>
    /// Stores a datagram, unless too many are pending. A connection can always store one datagram. Otherwise the other
    /// connections of the port could prevent it from ever receiving.
    /// </summary>
    void Store(ReadOnlySpan<byte> datagram)
    {
        if (pending.Count >= MaxPending || pending.Count > 0 && port.IsFull)
            return;
        pending.Enqueue(datagram.ToArray());
        port.Pending++;
    }

    bool TryTake([NotNullWhen(true)] out byte[]? datagram)
    {
        if (!pending.TryDequeue(out datagram))
            return false;
        port.Pending--;
        return true;
    }

    void DeliverLater() =>
        port.Loop.Post(() =>
        {
            if (receiving && TryTake(out byte[]? datagram))
                Deliver(datagram);
        });

    public int TrySend(ReadOnlySpan<byte> data, out ErrorCode error)
    {
        error = default;
        try
        {
            return port.Socket.SendTo(data, SocketFlags.None, address);
        }
        catch (SocketException e)
        {
            if (e.SocketErrorCode != SocketError.WouldBlock)
                error = SystemErrors.From(e.SocketErrorCode);
            return 0;
        }
    }

    public bool Send(Outgoing data, out ErrorCode error)
    {
        data.Advance(TrySend(data.Whole.Span, out error));
        if (error.Failed || data.Done)
            return true;
        sending = data;
        port.AwaitWriting(this);
        return false;
    }

    /// <summary>Continues a pending write when the shared socket accepts datagrams again.</summary>
    public void Continue()
    {
        if (sending is not { } data || !Send(data, out ErrorCode error))
            return;
        sending = null;
        user.OnSent(error);
    }

    public int ReceiveNow(Span<byte> target, out ErrorCode error)
    {
        error = default;
        byte[]? datagram;
        while (!TryTake(out datagram))
            port.AwaitDatagram();
        int size = Math.Min(datagram.Length, target.Length);
        datagram.AsSpan(0, size).CopyTo(target);
        return size;
    }

    public bool FinishSend(out ErrorCode error)
    {
        error = default;
        if (sending is not { } data)
            return false;
        SendNow(data, out error);
        return true;
    }

    public void SendNow(Outgoing data, out ErrorCode error)
    {
        while (!Send(data, out error))
            port.Socket.Poll(-1, SelectMode.SelectWrite);
        sending = null;
    }

    public void Close()
    {
        if (closed)
            return;
        closed = true;
        (receiving, sending) = (false, null);
        port.Pending -= pending.Count;
        pending.Clear();
        port.Remove(this);
    }
}
