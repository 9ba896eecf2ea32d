using System.Net;
using System.Net.Sockets;

namespace Tests;

/// <summary>A local TCP port that refuses connections. It is bound but not listening, so no other process can use it.</summary>
public sealed class ClosedPort : IDisposable
{
    readonly Socket socket = new(AddressFamily.InterNetwork, SocketType.Stream, ProtocolType.Tcp);

    public ClosedPort() => socket.Bind(new IPEndPoint(IPAddress.Loopback, 0));

    public IPEndPoint Address => (IPEndPoint)socket.LocalEndPoint!;

    public void Dispose() => socket.Dispose();
}
