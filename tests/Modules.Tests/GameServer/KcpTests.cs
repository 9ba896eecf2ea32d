using GameServer;
using Modules.GameServer.Frames;
using Modules.GameServer.Kcp;

namespace Modules.Tests.GameServer;

public class KcpTests
{
    const uint Conversation = 0x11223344;

    static readonly KcpSettings fastSettings = new(1, 10, 2, 1, 1472, 128, 128);

    /// <summary>The expected segments are those of the protocol's own library.</summary>
    [Fact]
    public void SegmentsHaveExpectedFormat()
    {
        var sent = new List<string>();
        var session = new KcpSession(
            Conversation,
            fastSettings with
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
        byte[] windowQuery = Convert.FromHexString("443322115300800000000000000000000200000000000000");
        Assert.True(session.ProcessDatagram([.. push, .. windowQuery], 5, received));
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
    public void DataArrivesOnceAndInOrder(int lossPercent, bool congestionControl)
    {
        var random = new Random(lossPercent);
        var toServer = new List<(long ArrivalTime, byte[] Datagram)>();
        var toClient = new List<(long ArrivalTime, byte[] Datagram)>();
        long now = 0;
        // Datagrams are lost, duplicated, delayed by up to 40 ms, and sometimes forged.
        void Transmit(List<(long, byte[])> channel, byte[] datagram)
        {
            for (int copy = random.Next(10) == 0 ? 0 : 1; copy < 2; copy++)
                if (random.Next(100) >= lossPercent)
                    channel.Add((now + 10 + random.Next(40), datagram));
            if (random.Next(10) == 0)
                channel.Add((now, Forge(random, datagram)));
        }
        var client = new KcpSession(
            Conversation,
            fastSettings with
            {
                NoCongestionControl = congestionControl ? 0 : 1,
            },
            0,
            datagram => Transmit(toServer, datagram.ToArray())
        );
        var server = new KcpEndpoint(Conversation, 1000, datagram => Transmit(toClient, datagram));

        byte[] uploadData = new byte[600_000];
        byte[] downloadData = new byte[300_000];
        random.NextBytes(uploadData);
        random.NextBytes(downloadData);
        client.Send(uploadData.AsSpan(0, 400_000));
        client.Send(uploadData.AsSpan(400_000));
        foreach (byte[] message in downloadData.Chunk(90_000))
            server.Send(message);
        var receivedByServer = new List<byte>();
        var receivedByClient = new ByteBuffer();
        for (
            ;
            now < 600_000 && (receivedByServer.Count < uploadData.Length || receivedByClient.Unread.Length < downloadData.Length);
            now += 5
        )
        {
            foreach (byte[] datagram in TakeDelivered(toServer, now))
                server.Input(datagram);
            foreach (byte[] datagram in TakeDelivered(toClient, now))
                client.ProcessDatagram(datagram, (uint)now, receivedByClient);
            while (server.Messages.TryDequeue(out byte[]? message))
                receivedByServer.AddRange(message);
            client.Flush((uint)now);
            server.Step(now);
        }
        Assert.Equal(uploadData, receivedByServer);
        Assert.Equal(downloadData, receivedByClient.Unread);
    }

    static List<byte[]> TakeDelivered(List<(long ArrivalTime, byte[] Datagram)> channel, long now)
    {
        List<byte[]> delivered =
        [
            .. channel
                .Where(packet => packet.ArrivalTime <= now)
                .OrderBy(packet => packet.ArrivalTime)
                .Select(packet => packet.Datagram),
        ];
        channel.RemoveAll(packet => packet.ArrivalTime <= now);
        return delivered;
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
    public void ClosedWindowIsQueriedRepeatedly()
    {
        var commands = new List<byte>();
        var session = new KcpSession(Conversation, fastSettings, 0, datagram => commands.Add(datagram[4]));
        var header = new KcpHeader(Conversation, KcpCommand.ReportWindow, 0, Window: 0, 0, 0, 0, 0);
        byte[] segment = new byte[KcpHeader.Size];
        header.Write(segment);
        session.ProcessDatagram(segment, 0, new());
        session.Send("x"u8);
        for (uint now = 0; now < 20_000; now += 100)
            session.Flush(now);
        Assert.Equal([(byte)KcpCommand.RequestWindow, (byte)KcpCommand.RequestWindow], commands);
        (header with { Window = 5 }).Write(segment);
        session.ProcessDatagram(segment, 20_000, new());
        session.Flush(20_000);
        Assert.Equal((byte)KcpCommand.Push, commands[^1]);
    }
}
