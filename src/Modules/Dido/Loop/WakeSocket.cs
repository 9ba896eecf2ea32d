using System.Net;
using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>A loopback socket that sends to itself. Other threads use it to interrupt the event loop's wait.</summary>
sealed class WakeSocket : WatchedSocket
{
    readonly byte[] buffer = new byte[64];

    public WakeSocket(_IOContext loop)
        : base(loop, new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp))
    {
        Socket.Bind(new IPEndPoint(IPAddress.Loopback, 0));
        Socket.Connect(Socket.LocalEndPoint!);
        Socket.Blocking = false;
        SetAwaitedEvents(Readiness.Read);
    }

    /// <summary>
    /// Wakes the event loop. Can be called from any thread. If the buffer of the socket is full, the loop wakes up anyway.
    /// </summary>
    public void Wake()
    {
        Socket.Send([1], SocketFlags.None, out _);
    }

    protected override bool OnReadable()
    {
        while (Socket.Receive(buffer, SocketFlags.None, out _) > 0) { }
        return false;
    }
}
