using System.Net;
using System.Net.Sockets;
using GameServer;
using Modules.GameServer.Connection;

namespace Modules.Tests.GameServer;

/// <summary>Tests connections that use KCP, over an unreliable network.</summary>
public class KcpConnectionTests
{
    [Fact]
    public void EveryMessageArrivesOnceAndInOrderOverABadNetwork()
    {
        using var server = new Server { OffersKcp = true };
        var random = new Random(1);
        var late = new Dictionary<bool, byte[]>();
        server.Network = (datagram, toClient) =>
        {
            var through = new List<byte[]>();
            if (random.Next(100) >= 30)
                through.Add(datagram);
            if (random.Next(10) == 0)
                through.Add(datagram);
            if (late.Remove(toClient, out byte[]? earlier))
                through.Add(earlier);
            if (random.Next(10) == 0)
                late[toClient] = datagram;
            return through;
        };
        using var play = new Play(options => (options.UseKcp, options.KcpConfirmTimeout) = (true, 20), server: server);
        play.Expect("in");
        var stranger = new Stranger(play.Player.Address!);
        for (int i = 0; i < 200; i++)
        {
            play.Context.Send((ulong)i, 0, new byte[1 + i * 50 % 5000]);
            play.Player.Send(0x1001, BitConverter.GetBytes(i));
            stranger.Disturb(play.Player.ConnectionId);
            server.Step();
            play.Context.Run();
        }
        Assert.True(play.Until(() => play.Packets.Count == 200 && play.Player.Received[^1].Tag1 == 199));
        Assert.Equal(Enumerable.Range(0, 200), play.Packets.Select(packet => BitConverter.ToInt32(packet)));
        Assert.Equal(
            Enumerable.Range(0, 200),
            play.Player.Received.Where(message => message.Id == 0x1000).Select(message => (int)message.Tag1)
        );
        Assert.Equal(["in"], play.Events);
    }

    /// <summary>An attacker who knows the address of the client's datagrams and even the connection IDs.</summary>
    sealed class Stranger(IPEndPoint client)
    {
        readonly Socket socket = new(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);

        public void Disturb(long connectionId)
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
        server.Network = (datagram, _) =>
            [
                [],
                [1],
                new byte[16],
                [.. datagram.Take(8), 9, 9, 9, 9, 9, 9, 9, 9],
                datagram,
                new byte[100],
            ];
        using var play = new Play(options => options.UseKcp = true, server: server);
        play.Expect("in");
        play.Player.Send(0x1001, [1]);
        play.Player.Send(0x1001, [2]);
        Assert.True(play.Until(() => play.Packets.Count == 2));
        Assert.Equal(["in"], play.Events);
    }

    /// <summary>The resumed session starts with TCP and gets a new KCP conversation.</summary>
    [Fact]
    public void ASessionIsResumedAfterKcpWasInUse()
    {
        using var server = new Server { OffersKcp = true };
        using var play = new Play(options => options.UseKcp = true, server: server);
        play.OnEvent = _ => play.Time.Skip(3);
        play.Expect("in");
        Player first = play.Player;
        play.Context.Send(1, 0, new byte[300_000]); // still in transit when the connection closes
        first.Close();
        play.Expect("in", "lost", "resumed");
        Assert.NotEqual(first.ConnectionId, play.Player.ConnectionId);
        play.Context.Send(2, 0, "here"u8);
        play.Player.Send(0x1001, [5]);
        Assert.True(play.Until(() => play.Packets.Count == 1 && play.Player.Received[^1].Tag1 == 2));

        // If the server no longer offers KCP, the session continues with TCP.
        server.OffersKcp = false;
        play.Player.Close();
        play.Expect("in", "lost", "resumed", "lost", "resumed");
        play.Context.Send(3, 0, "here"u8);
        Assert.True(play.Until(() => play.Player.Received[^1].Tag1 == 3));
    }

    /// <summary>
    /// The KCP confirmation can be lost when a session is resumed. The session ends only after the configured number of
    /// attempts.
    /// </summary>
    [Theory]
    [InlineData(1, "resumed")]
    [InlineData(2, "resume failed -18 Relay login failure")]
    public void ASessionOutlivesALostConfirmation(int lost, string end)
    {
        using var server = new Server { OffersKcp = true };
        using var play = new Play(options => options.UseKcp = true, server: server);
        play.Expect("in");
        play.OnEvent = _ => play.Time.Skip(3);
        server.Network = (datagram, toClient) => toClient ? [] : [datagram];
        play.Player.Close();
        for (int i = 0; i < lost; i++)
        {
            Assert.True(play.Until(() => play.Context.State == ZKClientState.KcpConfirm));
            play.Time.Skip(2);
            Assert.True(play.Until(() => play.Context.State != ZKClientState.KcpConfirm));
        }
        server.Network = (datagram, _) => [datagram];
        play.Expect(["in", "lost", .. Enumerable.Repeat("lost", lost), end]);
    }

    [Fact]
    public void WhatTheServerSendsByTcpMeanwhileComesFirst()
    {
        using var server = new Server { OffersKcp = true };
        bool open = false;
        server.Network = (datagram, _) => open ? [datagram] : [];
        using var play = new Play(options => options.UseKcp = true, server: server);
        Assert.True(play.Until(() => server.Players is [{ UserId: > 0 }]));
        play.Player.Send(0x1001, [1]);
        play.Player.Send(0x1001, new byte[30_000]);
        play.Until(() => false, seconds: 0.05);
        open = true;
        play.Expect("in");
        play.Player.Send(0x1001, [3]);
        Assert.True(play.Until(() => play.Packets.Count == 3));
        Assert.Equal([1, 30_000, 1], play.Packets.Select(packet => packet.Length));
    }

    /// <summary>TCP and KCP transfer their data independently, so a message can overtake an earlier one.</summary>
    [Fact]
    public void MessagesThatOvertakeOthersWaitForThem()
    {
        using var server = new Server { OffersKcp = true };
        using var play = new Play(options => options.UseKcp = true, server: server);
        play.Expect("in");
        byte[] late = Seal(1);
        play.Player.Send(0x1001, [2]);
        play.Until(() => false, seconds: 0.1);
        Assert.Empty(play.Packets);
        play.Player.SendRaw(late);
        Assert.True(play.Until(() => play.Packets.Count == 2));

        server.Network = (_, _) => [];
        play.Player.Send(0x1001, [3]);
        play.Player.SendRaw(Seal(4));
        play.Until(() => false, seconds: 0.1);
        server.Network = (datagram, _) => [datagram];
        Assert.True(play.Until(() => play.Packets.Count == 4));
        Assert.Equal([1, 2, 3, 4], play.Packets.Select(packet => packet[0]));
        Assert.Equal(["in"], play.Events);

        byte[] Seal(byte content)
        {
            byte[] message = play.Player.Encrypt(new Message(0x1001, 0, 0, 0, [content]).ToBytes());
            return [0xA1, 0, 0, (byte)message.Length, .. message];
        }
    }

    /// <summary>The reason arrives by KCP, immediately followed by the end of the TCP connection.</summary>
    [Fact]
    public void AKickIsHeardBeforeTheConnectionEnds()
    {
        using var server = new Server { OffersKcp = true };
        using var play = new Play(options => options.UseKcp = true, server: server);
        play.Expect("in");
        play.Player.Kick(4);
        play.Player.Close();
        play.Expect("in", "closed 4");
    }

    /// <summary>Acknowledgements only show that the network works, not that the server responds.</summary>
    [Fact]
    public void AcknowledgementsAreNoAnswerOfTheServer()
    {
        using var server = new Server { OffersKcp = true };
        using var play = new Play(options => options.UseKcp = true, server: server);
        play.Expect("in");
        const byte push = 81;
        server.Network = (datagram, toClient) => toClient && datagram[4] == push ? [] : [datagram];
        for (int second = 0; second < 14 && play.Events.Count == 1; second++)
        {
            play.Time.Skip(1);
            for (int step = 0; step < 10; step++)
            {
                play.Context.Send(0, 0, [1]);
                play.Context.Run();
                server.Step();
            }
        }
        Assert.Equal(["in", "lost"], play.Events);
    }

    [Fact]
    public void KcpThatCannotStartEndsTheLogin()
    {
        using var server = new Server { OffersKcp = true };
        using var play = new Play(
            options => (options.UseKcp, options.Kcp) = (true, options.Kcp with { Mtu = 10 }),
            server: server
        );
        play.Expect("login failed -2 Invalid argument");
    }

    [Fact]
    public void TheServerNamesItsPortForThoseWhoDoNotKnowIt()
    {
        using var server = new Server { OffersKcp = true };
        using var play = new Play(
            options =>
            {
                options.UseKcp = true;
                options.Hosts = [options.Hosts[0] with { UdpPort = 0 }];
            },
            server: server
        );
        play.Expect("in");
    }
}
