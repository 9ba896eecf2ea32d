using GameServer;
using Modules.GameServer.Frames;
using Modules.GameServer.Kcp;

namespace Modules.Tests.GameServer;

public class KcpTests
{
    const uint Conversation = 0x11223344;

    static readonly KcpSettings fast = new(1, 10, 2, 1, 1472, 128, 128);

    /// <summary>The expected segments are those of the protocol's own library.</summary>
    [Fact]
    public void SegmentsHaveTheProtocolsForm()
    {
        var sent = new List<string>();
        var session = new KcpSession(
            Conversation,
            fast with
            {
                Mtu = 50,
            },
            0,
            datagram => sent.Add(Convert.ToHexString(datagram))
        );
        session.Send("abcdefghijklmnopqrstuvwxyz0123"u8);
        session.Flush(0);
        Assert.Equal(
            [
                "44332211510180000000000000000000000000001A0000006162636465666768696A6B6C6D6E6F707172737475767778797A",
                "44332211510080000000000001000000000000000400000030313233",
            ],
            sent
        );
        // The session acknowledges the received segment and responds to the window query.
        sent.Clear();
        var received = new ByteBuffer();
        byte[] push = Convert.FromHexString("4433221151008000070000000000000002000000" + "0100000058");
        byte[] ask = Convert.FromHexString("443322115300800000000000000000000200000000000000");
        Assert.True(session.Input([.. push, .. ask], 5, received));
        session.Flush(5);
        Assert.Equal("X"u8, received.Unread);
        Assert.Equal(
            ["443322115200800007000000000000000100000000000000" + "443322115400800000000000000000000100000000000000"],
            sent
        );
    }

    [Theory]
    [InlineData(0, false)]
    [InlineData(30, false)]
    [InlineData(30, true)]
    public void EverythingArrivesOnceAndInOrder(int lossPercent, bool congestionControl)
    {
        var random = new Random(lossPercent);
        var toServer = new List<(long At, byte[] Datagram)>();
        var toClient = new List<(long At, byte[] Datagram)>();
        long now = 0;
        // Datagrams are lost, duplicated, delayed by up to 40 ms, and sometimes forged.
        void Carry(List<(long, byte[])> way, byte[] datagram)
        {
            for (int copy = random.Next(10) == 0 ? 0 : 1; copy < 2; copy++)
                if (random.Next(100) >= lossPercent)
                    way.Add((now + 10 + random.Next(40), datagram));
            if (random.Next(10) == 0)
                way.Add((now, Forge(random, datagram)));
        }
        var client = new KcpSession(
            Conversation,
            fast with
            {
                NoCongestionControl = congestionControl ? 0 : 1,
            },
            0,
            datagram => Carry(toServer, datagram.ToArray())
        );
        var server = new KcpEnd(Conversation, 1000, datagram => Carry(toClient, datagram));

        byte[] up = new byte[600_000];
        byte[] down = new byte[300_000];
        random.NextBytes(up);
        random.NextBytes(down);
        client.Send(up.AsSpan(0, 400_000));
        client.Send(up.AsSpan(400_000));
        foreach (byte[] message in down.Chunk(90_000))
            server.Send(message);
        var arrivedUp = new List<byte>();
        var arrivedDown = new ByteBuffer();
        for (; now < 600_000 && (arrivedUp.Count < up.Length || arrivedDown.Unread.Length < down.Length); now += 5)
        {
            foreach (byte[] datagram in Due(toServer, now))
                server.Input(datagram);
            foreach (byte[] datagram in Due(toClient, now))
                client.Input(datagram, (uint)now, arrivedDown);
            while (server.Messages.TryDequeue(out byte[]? message))
                arrivedUp.AddRange(message);
            client.Flush((uint)now);
            server.Step(now);
        }
        Assert.Equal(up, arrivedUp);
        Assert.Equal(down, arrivedDown.Unread);
    }

    static List<byte[]> Due(List<(long At, byte[] Datagram)> way, long now)
    {
        List<byte[]> due = [.. way.Where(sent => sent.At <= now).OrderBy(sent => sent.At).Select(sent => sent.Datagram)];
        way.RemoveAll(sent => sent.At <= now);
        return due;
    }

    /// <summary>
    /// Creates a datagram of another conversation, random data, or a part of the datagram that ends within a segment.
    /// </summary>
    static byte[] Forge(Random random, byte[] datagram)
    {
        byte[] forged = [.. datagram];
        switch (random.Next(3))
        {
            case 0:
                forged[0]++;
                return forged;
            case 1:
                random.NextBytes(forged);
                return forged;
            default:
                return forged[..random.Next(24)];
        }
    }

    [Fact]
    public void APeerThatClosesItsWindowIsAskedForIt()
    {
        var commands = new List<byte>();
        var session = new KcpSession(Conversation, fast, 0, datagram => commands.Add(datagram[4]));
        var header = new KcpHeader(Conversation, KcpCommand.TellWindow, 0, Window: 0, 0, 0, 0, 0);
        byte[] closed = new byte[KcpHeader.Size];
        header.Write(closed);
        session.Input(closed, 0, new());
        session.Send("x"u8);
        for (uint now = 0; now < 20_000; now += 100)
            session.Flush(now);
        Assert.Equal([(byte)KcpCommand.AskWindow, (byte)KcpCommand.AskWindow], commands);
        (header with { Window = 5 }).Write(closed);
        session.Input(closed, 20_000, new());
        session.Flush(20_000);
        Assert.Equal((byte)KcpCommand.Push, commands[^1]);
    }
}
