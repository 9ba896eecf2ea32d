using System.Net;
using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>
/// A UDP socket that a server shares with the connections of all its peers. Datagrams are distributed by sender. The connections
/// can outlive the server, so the socket stays open until the last of them is closed. A new server on the same endpoint reuses
/// the socket.
/// </summary>
sealed class UdpPort : WatchedSocket
{
    const int MaxDatagramSize = 65536;

    /// <summary>The maximum number of pending datagrams of all connections of the port together.</summary>
    const int MaxPending = 1024;

    /// <summary>The maximum number of pending datagrams from unknown senders while a connection blocks the event loop.</summary>
    const int MaxPendingUnknown = 64;

    readonly Dictionary<SocketAddress, UdpPeer> peers = [];
    readonly byte[] buffer = new byte[MaxDatagramSize];
    readonly SocketAddress sender;
    readonly Queue<UdpPeer> pendingWriters = new();
    Action<ErrorCode, Conn>? callback;
    bool isListening;
    int pendingUnknownCount;

    UdpPort(_IOContext loop, Socket socket)
        : base(loop, socket)
    {
        LocalEndPoint = (IPEndPoint)socket.LocalEndPoint!;
        sender = new(socket.AddressFamily);
        socket.Blocking = false;
        SetAwaitedEvents(Readiness.Read);
        loop.UdpPorts.Add(LocalEndPoint, this);
    }

    public IPEndPoint LocalEndPoint { get; }

    /// <summary>Gets or sets the number of datagrams that wait until the port's connections read them.</summary>
    public int PendingCount { get; set; }

    public bool IsFull => PendingCount >= MaxPending;

    public static UdpPort Open(_IOContext loop, IPEndPoint endpoint)
    {
        if (loop.UdpPorts.TryGetValue(endpoint, out var existing) && !existing.isListening)
            return existing;
        var socket = new Socket(endpoint.AddressFamily, SocketType.Dgram, ProtocolType.Udp);
        try
        {
            // The address "::" stands for all addresses, including IPv4.
            if (endpoint.AddressFamily == AddressFamily.InterNetworkV6)
                socket.DualMode = true;
            socket.Bind(endpoint);
            return new(loop, socket);
        }
        catch
        {
            socket.Dispose();
            throw;
        }
    }

    public void Listen(Action<ErrorCode, Conn>? callback)
    {
        this.callback = callback;
        isListening = true;
        Loop.BeginWork();
    }

    public void StopListening()
    {
        Callbacks.Release(callback);
        (callback, isListening) = (null, false);
        Loop.EndWork();
        CloseIfUnused();
    }

    public void Remove(UdpPeer peer)
    {
        if (peers.Remove(peer.Address))
            CloseIfUnused();
    }

    /// <summary>Continues the pending write of a peer as soon as the socket accepts datagrams.</summary>
    public void QueueWriter(UdpPeer peer)
    {
        pendingWriters.Enqueue(peer);
        SetAwaitedEvents(Readiness.Read | Readiness.Write);
    }

    protected override bool OnReadable() => TryReceive(out int size) && DispatchDatagram(sender, buffer.AsSpan(0, size));

    /// <summary>
    /// Waits for the next datagram on behalf of a connection that blocks the event loop. Datagrams from unknown senders are
    /// queued for the loop, up to a limit; further ones are dropped, as UDP permits.
    /// </summary>
    public void WaitForDatagram()
    {
        Socket.Poll(-1, SelectMode.SelectRead);
        if (!TryReceive(out int size))
            return;
        if (peers.TryGetValue(sender, out var peer))
        {
            peer.DeferDatagram(buffer.AsSpan(0, size));
            return;
        }
        if (pendingUnknownCount >= MaxPendingUnknown)
            return;
        pendingUnknownCount++;
        var (senderAddress, datagram) = (CopyAddress(sender), buffer[..size]);
        Loop.Post(() =>
        {
            pendingUnknownCount--;
            DispatchDatagram(senderAddress, datagram);
        });
    }

    bool TryReceive(out int size)
    {
        try
        {
            size = Socket.ReceiveFrom(buffer, SocketFlags.None, sender);
            return true;
        }
        catch (SocketException)
        {
            // There is no datagram, or the system of a peer has rejected an earlier one.
            size = 0;
            return false;
        }
    }

    bool DispatchDatagram(SocketAddress senderAddress, ReadOnlySpan<byte> datagram)
    {
        if (!peers.TryGetValue(senderAddress, out var peer))
            return isListening && AcceptPeer(CopyAddress(senderAddress), datagram);
        peer.Deliver(datagram);
        return true;
    }

    static SocketAddress CopyAddress(SocketAddress address)
    {
        var copy = new SocketAddress(address.Family, address.Size);
        address.Buffer.CopyTo(copy.Buffer);
        return copy;
    }

    protected override bool OnWritable()
    {
        for (int remaining = pendingWriters.Count; remaining > 0; remaining--)
            pendingWriters.Dequeue().ContinueSending();
        if (pendingWriters.Count == 0)
            SetAwaitedEvents(Readiness.Read);
        return false;
    }

    /// <summary>
    /// Creates a connection for a new peer. The peer's first datagram is the first data that the connection receives.
    /// </summary>
    bool AcceptPeer(SocketAddress address, ReadOnlySpan<byte> datagram)
    {
        var conn = new UdpConn(Loop);
        var peer = new UdpPeer(this, address, conn);
        peers.Add(address, peer);
        conn.Accept(peer, (IPEndPoint)LocalEndPoint.Create(address), LocalEndPoint);
        peer.Deliver(datagram);
        try
        {
            callback?.Invoke(default, conn);
        }
        finally
        {
            conn.Start();
        }
        return true;
    }

    void CloseIfUnused()
    {
        if (isListening || peers.Count > 0)
            return;
        StopWatching();
        Socket.Dispose();
        Loop.UdpPorts.Remove(LocalEndPoint);
    }
}
