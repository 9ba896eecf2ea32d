/*
 * Checks that connecting to several addresses gets past one that stays silent. Two listeners share
 * one port on different loopback addresses, because Connect takes a single port for the whole
 * list.
 */
using System.Net;
using System.Net.Sockets;
using Engine;

namespace EngineTests.Network;

public sealed class SocketsTests
{
    /// <summary>The first address accepts no more connections and does not respond, like an unreachable address.</summary>
    [Fact]
    public async Task ConnectUsesFirstAddressThatResponds()
    {
        // Port 0 lets the system choose a free port, which must be read after Start.
        using var server = new TcpListener(IPAddress.Loopback, 0);
        server.Start();
        int port = ((IPEndPoint)server.LocalEndpoint).Port;
        var unresponsiveAddress = IPAddress.Parse("127.0.0.2");
        using var fullListener = new TcpListener(unresponsiveAddress, port);
        fullListener.Start(0);
        using var acceptedClient = new TcpClient();
        // Takes up the listener's queue, which has a length of 0 and is never accepted from.
        await acceptedClient.ConnectAsync(unresponsiveAddress, port);

        // Makes the test fail instead of hanging if no address is ever reached.
        using var timeout = new CancellationTokenSource(TimeSpan.FromMinutes(1));
        using Socket socket = await Sockets.Connect(
            [unresponsiveAddress, IPAddress.Loopback],
            port,
            TimeSpan.FromMilliseconds(1),
            timeout.Token
        );
        Assert.Equal(server.LocalEndpoint, socket.RemoteEndPoint);
    }
}
