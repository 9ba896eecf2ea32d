using System.Net;
using System.Net.Sockets;
using Engine;

namespace EngineTests.Network;

public sealed class SocketsTests
{
    /// <summary>The first address accepts no more connections and does not respond, like an unreachable address.</summary>
    [Fact]
    public async Task AServerIsReachedByWhicheverAddressAnswers()
    {
        using var server = new TcpListener(IPAddress.Loopback, 0);
        server.Start();
        int port = ((IPEndPoint)server.LocalEndpoint).Port;
        var silent = IPAddress.Parse("127.0.0.2");
        using var full = new TcpListener(silent, port);
        full.Start(0);
        using var only = new TcpClient();
        await only.ConnectAsync(silent, port);

        using var stop = new CancellationTokenSource(TimeSpan.FromMinutes(1));
        using Socket found = await Sockets.Connect([silent, IPAddress.Loopback], port, TimeSpan.FromMilliseconds(1), stop.Token);
        Assert.Equal(server.LocalEndpoint, found.RemoteEndPoint);
    }
}
