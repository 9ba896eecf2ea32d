using System.Net;
using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>
/// One UDP socket that a server and the connections of all its peers share: datagrams are sorted by sender. The connections
/// outlive the server, so the socket stays until the last of them is closed, and a new server on the same endpoint takes it
/// over.
/// </summary>
sealed class UdpPort : Watched
{
    const int LargestDatagram = 65536;

    /// <summary>The number of datagrams that all connections of the port together can have pending.</summary>
    const int MaxPending = 1024;

    /// <summary>The number of datagrams from unknown senders that can be pending while a connection blocks the event loop.</summary>
    const int MaxPendingUnknown = 64;

    readonly Dictionary<SocketAddress, UdpPeer> peers = [];
    readonly byte[] received = new byte[LargestDatagram];
    readonly SocketAddress sender;
    readonly Queue<UdpPeer> writers = new();
    Action<ErrorCode, Conn>? callback;
    bool listening;
    int pendingUnknown;

    UdpPort(_IOContext loop, Socket socket)
        : base(loop, socket)
    {
        Local = (IPEndPoint)socket.LocalEndPoint!;
        sender = new(socket.AddressFamily);
        socket.Blocking = false;
        Await(Readiness.Read);
        loop.UdpPorts.Add(Local, this);
    }

    public IPEndPoint Local { get; }

    /// <summary>The number of datagrams that wait for the port's connections to read them.</summary>
    public int Pending { get; set; }

    public bool IsFull => Pending >= MaxPending;

    public static UdpPort Open(_IOContext loop, IPEndPoint endpoint)
    {
        if (loop.UdpPorts.TryGetValue(endpoint, out var left) && !left.listening)
            return left;
        var socket = new Socket(endpoint.AddressFamily, SocketType.Dgram, ProtocolType.Udp);
        try
        {
            // "::" stands for every address, IPv4 included.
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
        listening = true;
        Loop.BeginWork();
    }

    public void StopListening()
    {
        Callbacks.Release(callback);
        (callback, listening) = (null, false);
        Loop.EndWork();
        CloseIfUnused();
    }

    public void Remove(UdpPeer peer)
    {
        if (peers.Remove(peer.Address))
            CloseIfUnused();
    }

    /// <summary>Lets a peer write again as soon as the socket takes datagrams.</summary>
    public void AwaitWriting(UdpPeer peer)
    {
        writers.Enqueue(peer);
        Await(Readiness.Read | Readiness.Write);
    }

    protected override bool OnReadable() => TryReceive(out int size) && Sort(sender, received.AsSpan(0, size));

    /// <summary>
    /// Waits for the next datagram on behalf of a connection that blocks the event loop. Datagrams from other senders wait for the loop, up
    /// to a limit; the rest is dropped, as UDP permits.
    /// </summary>
    public void AwaitDatagram()
    {
        Socket.Poll(-1, SelectMode.SelectRead);
        if (!TryReceive(out int size))
            return;
        if (peers.TryGetValue(sender, out var peer))
        {
            peer.Keep(received.AsSpan(0, size));
            return;
        }
        if (pendingUnknown >= MaxPendingUnknown)
            return;
        pendingUnknown++;
        var (from, datagram) = (Copy(sender), received[..size]);
        Loop.Post(() =>
        {
            pendingUnknown--;
            Sort(from, datagram);
        });
    }

    bool TryReceive(out int size)
    {
        try
        {
            size = Socket.ReceiveFrom(received, SocketFlags.None, sender);
            return true;
        }
        catch (SocketException)
        {
            // Nothing there after all, or a peer's system refused an earlier datagram.
            size = 0;
            return false;
        }
    }

    bool Sort(SocketAddress from, ReadOnlySpan<byte> datagram)
    {
        if (!peers.TryGetValue(from, out var peer))
            return listening && Welcome(Copy(from), datagram);
        peer.Deliver(datagram);
        return true;
    }

    static SocketAddress Copy(SocketAddress address)
    {
        var copy = new SocketAddress(address.Family, address.Size);
        address.Buffer.CopyTo(copy.Buffer);
        return copy;
    }

    protected override bool OnWritable()
    {
        for (int waiting = writers.Count; waiting > 0; waiting--)
            writers.Dequeue().Continue();
        if (writers.Count == 0)
            Await(Readiness.Read);
        return false;
    }

    /// <summary>Makes a connection for a new peer. The datagram that announced it is the first that it receives.</summary>
    bool Welcome(SocketAddress address, ReadOnlySpan<byte> datagram)
    {
        var conn = new UdpConn(Loop);
        var peer = new UdpPeer(this, address, conn);
        peers.Add(address, peer);
        conn.Accept(peer, (IPEndPoint)Local.Create(address), Local);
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
        if (listening || peers.Count > 0)
            return;
        Unwatch();
        Socket.Dispose();
        Loop.UdpPorts.Remove(Local);
    }
}
