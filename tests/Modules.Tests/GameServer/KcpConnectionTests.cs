using System.Net;
using System.Net.Sockets;
using GameServer;
using Modules.GameServer.Connection;

namespace Modules.Tests.GameServer;

/// <summary>Tests connections that use KCP, over an unreliable network.</summary>
public class KcpConnectionTests
{
    [Fact]
    public void MessagesArriveOnceAndInOrderOverUnreliableNetwork()
    {
        using var server = new Server { OffersKcp = true };
        var random = new Random(1);
        var delayed = new Dictionary<bool, byte[]>();
        server.SimulateNetwork = (datagram, toClient) =>
        {
            var delivered = new List<byte[]>();
            if (random.Next(100) >= 30)
                delivered.Add(datagram);
            if (random.Next(10) == 0)
                delivered.Add(datagram);
            if (delayed.Remove(toClient, out byte[]? earlier))
                delivered.Add(earlier);
            if (random.Next(10) == 0)
                delayed[toClient] = datagram;
            return delivered;
        };
        using var connection = new TestConnection(
            options => (options.UseKcp, options.KcpConfirmTimeout) = (true, 20),
            server: server
        );
        connection.ExpectEvents("in");
        var attacker = new Attacker(connection.Player.Address!);
        for (int i = 0; i < 200; i++)
        {
            connection.Context.Send((ulong)i, 0, new byte[1 + i * 50 % 5000]);
            connection.Player.Send(0x1001, BitConverter.GetBytes(i));
            attacker.SendForgedDatagrams(connection.Player.ConnectionId);
            server.Step();
            connection.Context.Run();
        }
        Assert.True(
            connection.RunUntil(() => connection.Packets.Count == 200 && connection.Player.ReceivedMessages[^1].Tag1 == 199)
        );
        Assert.Equal(Enumerable.Range(0, 200), connection.Packets.Select(packet => BitConverter.ToInt32(packet)));
        Assert.Equal(
            Enumerable.Range(0, 200),
            connection.Player.ReceivedMessages.Where(message => message.Id == 0x1000).Select(message => (int)message.Tag1)
        );
        Assert.Equal(["in"], connection.Events);
    }

    /// <summary>An attacker who knows the address of the client's datagrams and even the connection IDs.</summary>
    sealed class Attacker(IPEndPoint client)
    {
        readonly Socket socket = new(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);

        public void SendForgedDatagrams(long connectionId)
        {
            socket.SendTo([0xF2, 0x0F, 0xF0, 0x0F, 1, 0, 1, 0, .. BitConverter.GetBytes(connectionId)], client);
            byte[] push = new byte[30];
            new byte[] { 0x44, 0x33, 0x22, 0x11, 81 }.CopyTo(push, 0);
            push[20] = 6;
            socket.SendTo(push, client);
        }
    }

    /// <summary>Invalid datagrams from the server's address neither confirm nor end KCP.</summary>
    [Fact]
    public void MalformedDatagramsAreIgnored()
    {
        using var server = new Server { OffersKcp = true };
        server.SimulateNetwork = (datagram, _) =>
            [
                [],
                [1],
                new byte[16],
                [.. datagram.Take(8), 9, 9, 9, 9, 9, 9, 9, 9],
                datagram,
                new byte[100],
            ];
        using var connection = new TestConnection(options => options.UseKcp = true, server: server);
        connection.ExpectEvents("in");
        connection.Player.Send(0x1001, [1]);
        connection.Player.Send(0x1001, [2]);
        Assert.True(connection.RunUntil(() => connection.Packets.Count == 2));
        Assert.Equal(["in"], connection.Events);
    }

    /// <summary>The resumed session starts with TCP and gets a new KCP conversation.</summary>
    [Fact]
    public void SessionIsResumedAfterUseOfKcp()
    {
        using var server = new Server { OffersKcp = true };
        using var connection = new TestConnection(options => options.UseKcp = true, server: server);
        connection.OnEvent = _ => connection.Clock.Advance(3);
        connection.ExpectEvents("in");
        Player firstPlayer = connection.Player;
        connection.Context.Send(1, 0, new byte[300_000]); // still in transit when the connection closes
        firstPlayer.Close();
        connection.ExpectEvents("in", "lost", "resumed");
        Assert.NotEqual(firstPlayer.ConnectionId, connection.Player.ConnectionId);
        connection.Context.Send(2, 0, "here"u8);
        connection.Player.Send(0x1001, [5]);
        Assert.True(connection.RunUntil(() => connection.Packets.Count == 1 && connection.Player.ReceivedMessages[^1].Tag1 == 2));

        // If the server no longer offers KCP, the session continues with TCP.
        server.OffersKcp = false;
        connection.Player.Close();
        connection.ExpectEvents("in", "lost", "resumed", "lost", "resumed");
        connection.Context.Send(3, 0, "here"u8);
        Assert.True(connection.RunUntil(() => connection.Player.ReceivedMessages[^1].Tag1 == 3));
    }

    /// <summary>
    /// The KCP confirmation can be lost when a session is resumed. The session ends only after the configured number of
    /// attempts.
    /// </summary>
    [Theory]
    [InlineData(1, "resumed")]
    [InlineData(2, "resume failed -18 Relay login failure")]
    public void SessionSurvivesLostKcpConfirmation(int lostCount, string lastEvent)
    {
        using var server = new Server { OffersKcp = true };
        using var connection = new TestConnection(options => options.UseKcp = true, server: server);
        connection.ExpectEvents("in");
        connection.OnEvent = _ => connection.Clock.Advance(3);
        server.SimulateNetwork = (datagram, toClient) => toClient ? [] : [datagram];
        connection.Player.Close();
        for (int i = 0; i < lostCount; i++)
        {
            Assert.True(connection.RunUntil(() => connection.Context.State == ZKClientState.KcpConfirm));
            connection.Clock.Advance(2);
            Assert.True(connection.RunUntil(() => connection.Context.State != ZKClientState.KcpConfirm));
        }
        server.SimulateNetwork = (datagram, _) => [datagram];
        connection.ExpectEvents(["in", "lost", .. Enumerable.Repeat("lost", lostCount), lastEvent]);
    }

    [Fact]
    public void TcpMessagesBeforeKcpAreDeliveredFirst()
    {
        using var server = new Server { OffersKcp = true };
        bool isNetworkOpen = false;
        server.SimulateNetwork = (datagram, _) => isNetworkOpen ? [datagram] : [];
        using var connection = new TestConnection(options => options.UseKcp = true, server: server);
        Assert.True(connection.RunUntil(() => server.Players is [{ UserId: > 0 }]));
        connection.Player.Send(0x1001, [1]);
        connection.Player.Send(0x1001, new byte[30_000]);
        connection.RunUntil(() => false, seconds: 0.05);
        isNetworkOpen = true;
        connection.ExpectEvents("in");
        connection.Player.Send(0x1001, [3]);
        Assert.True(connection.RunUntil(() => connection.Packets.Count == 3));
        Assert.Equal([1, 30_000, 1], connection.Packets.Select(packet => packet.Length));
    }

    /// <summary>TCP and KCP transfer their data independently, so a message can overtake an earlier one.</summary>
    [Fact]
    public void OvertakingMessagesAreDeliveredInOrder()
    {
        using var server = new Server { OffersKcp = true };
        using var connection = new TestConnection(options => options.UseKcp = true, server: server);
        connection.ExpectEvents("in");
        byte[] delayedMessage = CreateMessage(1);
        connection.Player.Send(0x1001, [2]);
        connection.RunUntil(() => false, seconds: 0.1);
        Assert.Empty(connection.Packets);
        connection.Player.SendRaw(delayedMessage);
        Assert.True(connection.RunUntil(() => connection.Packets.Count == 2));

        server.SimulateNetwork = (_, _) => [];
        connection.Player.Send(0x1001, [3]);
        connection.Player.SendRaw(CreateMessage(4));
        connection.RunUntil(() => false, seconds: 0.1);
        server.SimulateNetwork = (datagram, _) => [datagram];
        Assert.True(connection.RunUntil(() => connection.Packets.Count == 4));
        Assert.Equal([1, 2, 3, 4], connection.Packets.Select(packet => packet[0]));
        Assert.Equal(["in"], connection.Events);

        byte[] CreateMessage(byte content)
        {
            byte[] message = connection.Player.Encrypt(new Message(0x1001, 0, 0, 0, [content]).ToBytes());
            return [0xA1, 0, 0, (byte)message.Length, .. message];
        }
    }

    /// <summary>
    /// The reason why the server removes a player arrives by KCP, immediately followed by the end of the TCP connection.
    /// </summary>
    [Fact]
    public void KickReasonIsReportedBeforeDisconnect()
    {
        using var server = new Server { OffersKcp = true };
        using var connection = new TestConnection(options => options.UseKcp = true, server: server);
        connection.ExpectEvents("in");
        connection.Player.Kick(4);
        connection.Player.Close();
        connection.ExpectEvents("in", "closed 4");
    }

    /// <summary>Acknowledgements only show that the network works, not that the server responds.</summary>
    [Fact]
    public void AcknowledgementsDoNotReplaceHeartbeats()
    {
        using var server = new Server { OffersKcp = true };
        using var connection = new TestConnection(options => options.UseKcp = true, server: server);
        connection.ExpectEvents("in");
        const byte push = 81;
        server.SimulateNetwork = (datagram, toClient) => toClient && datagram[4] == push ? [] : [datagram];
        for (int second = 0; second < 14 && connection.Events.Count == 1; second++)
        {
            connection.Clock.Advance(1);
            for (int step = 0; step < 10; step++)
            {
                connection.Context.Send(0, 0, [1]);
                connection.Context.Run();
                server.Step();
            }
        }
        Assert.Equal(["in", "lost"], connection.Events);
    }

    [Fact]
    public void InvalidKcpSettingsFailLogin()
    {
        using var server = new Server { OffersKcp = true };
        using var connection = new TestConnection(
            options => (options.UseKcp, options.Kcp) = (true, options.Kcp with { Mtu = 10 }),
            server: server
        );
        connection.ExpectEvents("login failed -2 Invalid argument");
    }

    [Fact]
    public void ServerProvidesUnknownUdpPort()
    {
        using var server = new Server { OffersKcp = true };
        using var connection = new TestConnection(
            options =>
            {
                options.UseKcp = true;
                options.Hosts = [options.Hosts[0] with { UdpPort = 0 }];
            },
            server: server
        );
        connection.ExpectEvents("in");
    }
}
