/*
 * Tests how a UDP server turns the datagrams of one port into a separate connection for each
 * sender. Peers and server share one loop, and ConnectPeer gives each peer a handler that adds its
 * responses to a list. The tests send and then run the loop until the list has the expected
 * length.
 */
using System.Net;
using System.Net.Sockets;
using Modules.Dido;

namespace Modules.Tests.Dido;

public sealed class UdpTests
{
    readonly IOContext loop = new();

    [Fact]
    public void EachPeerOfServerHasSeparateConnection()
    {
        var server = new UdpServer(loop);
        int accepted = 0;
        void OnAccept(ErrorCode error, Conn conn)
        {
            // Each connection keeps its own copy of the number, so a reply such as "2:a" shows
            // which connection received the datagram.
            int number = ++accepted;
            conn.SetRecvHandler((_, data) => conn.Send($"{number}:{data}", null));
        }
        Assert.False(server.Open(new(IPAddress.Loopback, 0), OnAccept).Failed);

        var responses = new List<string>();
        // ToArray creates the three peers once. A lazy sequence would connect new ones each time
        // SendAll enumerates it.
        UdpConn[] peers = Enumerable.Range(0, 3).Select(_ => ConnectPeer(server.LocalEndpoint(), responses)).ToArray();
        void SendAll(string text)
        {
            foreach (var peer in peers)
            {
                int initialCount = responses.Count;
                peer.Send(text, null);
                // Waiting for each reply before the next send fixes the order of acceptance and of
                // the responses.
                loop.RunUntil(() => responses.Count > initialCount);
            }
        }
        SendAll("a");
        SendAll("b");
        Assert.Equal(["1:a", "2:a", "3:a", "1:b", "2:b", "3:b"], responses);

        // Connections stay open when the server closes, even if another server then uses the same port.
        IPEndPoint endpoint = server.LocalEndpoint();
        server.Close();
        SendAll("c");
        Assert.False(server.Open(endpoint, OnAccept).Failed);
        SendAll("d");
        ConnectPeer(endpoint, responses).Send("e", null);
        // Three peers in four rounds give 12 responses, and the new peer adds one. Its number 4
        // shows that the reopened server did not accept the old peers again.
        loop.RunUntil(() => responses.Count == 13);
        Assert.Equal("4:e", responses[^1]);
    }

    [Fact]
    public void StreamIsSentAsOneDatagram()
    {
        var stream = new Modules.Dido.Stream();
        // Fills the stream in 100 steps. Only the first response is compared, so one spread over
        // several datagrams would fail.
        for (int i = 0; i < 100; i++)
            stream.Append("ab");
        var responses = new List<string>();
        var server = new UdpServer(loop);
        server.Open(new(IPAddress.Loopback, 0), (_, conn) => conn.SetRecvHandler((_, _) => conn.Send(stream, null)));
        ConnectPeer(server.LocalEndpoint(), responses).Send(stream, null);
        loop.RunUntil(() => responses.Count == 1);
        Assert.Equal(stream.Peek().ToString(), responses[0]);
    }

    [Fact]
    public void ServerOnAllAddressesAcceptsIPv4AndIPv6()
    {
        var responses = new List<string>();
        var server = new UdpServer(loop);
        ErrorCode error = server.Open(
            new(IPAddress.IPv6Any, 0),
            (_, conn) => conn.SetRecvHandler((_, data) => conn.Send(data.Span, null))
        );
        // Some computers have no IPv6.
        if (error.Failed)
            return;
        // The server listens on the IPv6 wildcard address, but the peer uses IPv4 with the same
        // port.
        ConnectPeer(new(IPAddress.Loopback, server.LocalEndpoint().Port), responses).Send("a", null);
        loop.RunUntil(() => responses.Count == 1);
        Assert.Equal("a", responses[0]);
    }

    /// <summary>
    /// A synchronous receive reads all datagrams of the port, but keeps only some of those from unknown senders.
    /// </summary>
    [Fact]
    public void SynchronousReceiveKeepsFewDatagramsOfUnknownSenders()
    {
        var accepted = new List<Conn>();
        var server = new UdpServer(loop);
        server.Open(new(IPAddress.Loopback, 0), (_, conn) => accepted.Add(conn));
        using var knownClient = new UdpClient("127.0.0.1", server.LocalEndpoint().Port);
        knownClient.Send("first"u8);
        loop.RunUntil(() => accepted.Count == 1);
        for (int i = 0; i < 100; i++)
        {
            // Each client has its own local port and so counts as another unknown sender.
            using var unknown = new UdpClient("127.0.0.1", server.LocalEndpoint().Port);
            unknown.Send("x"u8);
        }
        knownClient.Send("second"u8);
        ErrorCode error = default;
        // Earlier datagrams of the known client can come first, so the test reads until "second",
        // which was sent after those of the unknown senders.
        while (accepted[0].SyncRecv(ref error).ToString() != "second")
            Assert.False(error.Failed);
        loop.Restart();
        // Runs the handlers that are ready without waiting, so the kept senders are accepted now.
        while (loop.PollOne() > 0) { }
        // One known client plus the 64 unknown senders that were kept of 100.
        Assert.Equal(1 + 64, accepted.Count);
    }

    /// <summary>
    /// Each call creates a connection with its own port, so the server sees a new sender.
    /// </summary>
    UdpConn ConnectPeer(IPEndPoint server, List<string> responses)
    {
        var peer = new UdpConn(loop);
        peer.SetRecvHandler((_, data) => responses.Add(data.ToString()));
        peer.Connect(server, null);
        return peer;
    }
}
