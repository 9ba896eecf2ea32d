using System.Net;
using System.Net.Sockets;
using Modules.Dido;

namespace Modules.Tests.Dido;

public sealed class UdpTests
{
    readonly IOContext loop = new();

    [Fact]
    public void PeersOnOnePortHaveAConnectionEach()
    {
        var server = new UdpServer(loop);
        int accepted = 0;
        void Accept(ErrorCode error, Conn conn)
        {
            int number = ++accepted;
            conn.SetRecvHandler((_, data) => conn.Send($"{number}:{data}", null));
        }
        Assert.False(server.Open(new(IPAddress.Loopback, 0), Accept).Failed);

        var answers = new List<string>();
        UdpConn[] peers = Enumerable.Range(0, 3).Select(_ => Peer(server.LocalEndpoint(), answers)).ToArray();
        void SendAll(string text)
        {
            foreach (var peer in peers)
            {
                int before = answers.Count;
                peer.Send(text, null);
                loop.RunUntil(() => answers.Count > before);
            }
        }
        SendAll("a");
        SendAll("b");
        Assert.Equal(["1:a", "2:a", "3:a", "1:b", "2:b", "3:b"], answers);

        // Connections stay open when the server closes, even if another server then uses the same port.
        IPEndPoint endpoint = server.LocalEndpoint();
        server.Close();
        SendAll("c");
        Assert.False(server.Open(endpoint, Accept).Failed);
        SendAll("d");
        Peer(endpoint, answers).Send("e", null);
        loop.RunUntil(() => answers.Count == 13);
        Assert.Equal("4:e", answers[^1]);
    }

    [Fact]
    public void AStreamIsOneDatagramHoweverManyPiecesItHas()
    {
        var stream = new Modules.Dido.Stream();
        for (int i = 0; i < 100; i++)
            stream.Append("ab");
        var answers = new List<string>();
        var server = new UdpServer(loop);
        server.Open(new(IPAddress.Loopback, 0), (_, conn) => conn.SetRecvHandler((_, _) => conn.Send(stream, null)));
        Peer(server.LocalEndpoint(), answers).Send(stream, null);
        loop.RunUntil(() => answers.Count == 1);
        Assert.Equal(stream.Peek().ToString(), answers[0]);
    }

    [Fact]
    public void AServerOnEveryAddressHearsBothKinds()
    {
        var answers = new List<string>();
        var server = new UdpServer(loop);
        ErrorCode opened = server.Open(
            new(IPAddress.IPv6Any, 0),
            (_, conn) => conn.SetRecvHandler((_, data) => conn.Send(data.Span, null))
        );
        // Some computers have no IPv6.
        if (opened.Failed)
            return;
        Peer(new(IPAddress.Loopback, server.LocalEndpoint().Port), answers).Send("a", null);
        loop.RunUntil(() => answers.Count == 1);
        Assert.Equal("a", answers[0]);
    }

    /// <summary>
    /// A synchronous receive reads all datagrams of the port, but keeps only some of those from unknown senders.
    /// </summary>
    [Fact]
    public void BlockingReceiveKeepsFewDatagramsOfUnknownSenders()
    {
        var accepted = new List<Conn>();
        var server = new UdpServer(loop);
        server.Open(new(IPAddress.Loopback, 0), (_, conn) => accepted.Add(conn));
        using var known = new UdpClient("127.0.0.1", server.LocalEndpoint().Port);
        known.Send("first"u8);
        loop.RunUntil(() => accepted.Count == 1);
        for (int i = 0; i < 100; i++)
        {
            using var unknown = new UdpClient("127.0.0.1", server.LocalEndpoint().Port);
            unknown.Send("x"u8);
        }
        known.Send("second"u8);
        ErrorCode error = default;
        while (accepted[0].SyncRecv(ref error).ToString() != "second")
            Assert.False(error.Failed);
        loop.Restart();
        while (loop.PollOne() > 0) { }
        Assert.Equal(1 + 64, accepted.Count);
    }

    UdpConn Peer(IPEndPoint server, List<string> answers)
    {
        var peer = new UdpConn(loop);
        peer.SetRecvHandler((_, data) => answers.Add(data.ToString()));
        peer.Connect(server, null);
        return peer;
    }
}
