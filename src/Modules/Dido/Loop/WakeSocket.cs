using System.Net;
using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>Lets other threads end the event loop's wait: a loopback socket that sends to itself.</summary>
sealed class WakeSocket : Watched
{
    readonly byte[] received = new byte[64];

    public WakeSocket(_IOContext loop)
        : base(loop, new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp))
    {
        Socket.Bind(new IPEndPoint(IPAddress.Loopback, 0));
        Socket.Connect(Socket.LocalEndPoint!);
        Socket.Blocking = false;
        Await(Readiness.Read);
    }

    /// <summary>From any thread. When the socket's buffer is full, the loop wakes anyway.</summary>
    public void Wake()
    {
        Socket.Send([1], SocketFlags.None, out _);
    }

    protected override bool OnReadable()
    {
        while (Socket.Receive(received, SocketFlags.None, out _) > 0) { }
        return false;
    }
}
