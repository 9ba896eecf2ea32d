using System.Net;
using System.Net.Sockets;

namespace Tests;

/// <summary>A port of this machine that refuses connections: it is taken, so that nobody else can begin to listen on it.</summary>
public sealed class ClosedPort : IDisposable
{
    readonly Socket socket = new(AddressFamily.InterNetwork, SocketType.Stream, ProtocolType.Tcp);

    public ClosedPort() => socket.Bind(new IPEndPoint(IPAddress.Loopback, 0));

    public IPEndPoint Address => (IPEndPoint)socket.LocalEndPoint!;

    public void Dispose() => socket.Dispose();
}
