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

    readonly Queue<byte[]> pendingDatagrams = new();
    Memory<byte> target;
    bool isReceiving;
    SendBuffer? pendingSend;
    bool isClosed;

    public SocketAddress Address => address;

    public void Deliver(ReadOnlySpan<byte> datagram)
    {
        if (!isReceiving)
        {
            EnqueueDatagram(datagram);
            return;
        }
        isReceiving = false;
        // A datagram that is larger than the buffer is truncated, as with a separate socket.
        int size = Math.Min(datagram.Length, target.Length);
        datagram[..size].CopyTo(target.Span);
        user.OnReceived(default, size);
    }

    public void Receive(Memory<byte> target)
    {
        this.target = target;
        isReceiving = true;
        if (pendingDatagrams.Count > 0)
            PostDelivery();
    }

    /// <summary>Stores a datagram that arrives while a connection blocks the event loop.</summary>
    public void DeferDatagram(ReadOnlySpan<byte> datagram)
    {
        bool isFirst = pendingDatagrams.Count == 0;
        EnqueueDatagram(datagram);
        // The following reads deliver the other datagrams.
        if (isReceiving && isFirst)
            PostDelivery();
    }

    /// <summary>
    /// Stores a datagram, unless too many are pending. A connection can always store one datagram. Otherwise the other
    /// connections of the port could prevent it from ever receiving.
    /// </summary>
    void EnqueueDatagram(ReadOnlySpan<byte> datagram)
    {
        if (pendingDatagrams.Count >= MaxPending || pendingDatagrams.Count > 0 && port.IsFull)
            return;
        pendingDatagrams.Enqueue(datagram.ToArray());
        port.PendingCount++;
    }

    bool TryDequeueDatagram([NotNullWhen(true)] out byte[]? datagram)
    {
        if (!pendingDatagrams.TryDequeue(out datagram))
            return false;
        port.PendingCount--;
        return true;
    }

    void PostDelivery() =>
        port.Loop.Post(() =>
        {
            if (isReceiving && TryDequeueDatagram(out byte[]? datagram))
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
                error = SystemErrors.ToErrorCode(e.SocketErrorCode);
            return 0;
        }
    }

    public bool Send(SendBuffer data, out ErrorCode error)
    {
        data.Advance(TrySend(data.AllData.Span, out error));
        if (error.Failed || data.IsComplete)
            return true;
        pendingSend = data;
        port.QueueWriter(this);
        return false;
    }

    /// <summary>Continues a pending write when the shared socket accepts datagrams again.</summary>
    public void ContinueSending()
    {
        if (pendingSend is not { } data || !Send(data, out ErrorCode error))
            return;
        pendingSend = null;
        user.OnSent(error);
    }

    public int ReceiveBlocking(Span<byte> target, out ErrorCode error)
    {
        error = default;
        byte[]? datagram;
        while (!TryDequeueDatagram(out datagram))
            port.WaitForDatagram();
        int size = Math.Min(datagram.Length, target.Length);
        datagram.AsSpan(0, size).CopyTo(target);
        return size;
    }

    public bool CompleteSend(out ErrorCode error)
    {
        error = default;
        if (pendingSend is not { } data)
            return false;
        SendBlocking(data, out error);
        return true;
    }

    public void SendBlocking(SendBuffer data, out ErrorCode error)
    {
        while (!Send(data, out error))
            port.Socket.Poll(-1, SelectMode.SelectWrite);
        pendingSend = null;
    }

    public void Close()
    {
        if (isClosed)
            return;
        isClosed = true;
        (isReceiving, pendingSend) = (false, null);
        port.PendingCount -= pendingDatagrams.Count;
        pendingDatagrams.Clear();
        port.Remove(this);
    }
}
