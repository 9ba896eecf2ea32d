using Modules.GameServer.Frames;
using Modules.GameServer.Kcp;

namespace Benchmarks.Modules.GameServer;

/// <summary>
/// Measures a KCP transfer of 10 MB over a simulated connection with packet loss, compared to an ideal sender. The ideal sender
/// always fills the send window and detects each loss after exactly one round trip, so no sender with the same window can be
/// faster.
/// </summary>
public sealed class KcpTransfer : Benchmark
{
    const int Size = 10_000_000;
    const int Delay = 50;
    const int LossPercent = 5;
    const int Window = 128;
    const uint Conversation = 1;

    static readonly KcpSettings settings = new(1, 10, 2, 1, 1472, Window, Window);

    public override void Run()
    {
        long idealTime = 0;
        long kcpTime = 0;
        for (int seed = 0; seed < 5; seed++)
        {
            idealTime += SimulateIdealSender(new Random(seed));
            kcpTime += SimulateKcp(new Random(seed));
        }
        double windows = (double)Size / settings.MaxSegmentSize / Window;
        Report("transfer time of 10 MB, 5 % packet loss, 50 ms delay", kcpTime / 5000.0, "s");
        Report("minimum transfer time without packet loss", windows * 2 * Delay / 1000, "s");
        Report("transfer rate relative to an ideal sender", (double)idealTime / kcpTime, "x", 0.8, isMinimum: true);
    }

    /// <summary>Returns the simulated duration of a KCP transfer in milliseconds.</summary>
    static long SimulateKcp(Random random)
    {
        var toReceiver = new Queue<(long ArrivalTime, byte[] Datagram)>();
        var toSender = new Queue<(long ArrivalTime, byte[] Datagram)>();
        long now = 0;
        KcpOutput CreateLink(Queue<(long, byte[])> queue) =>
            datagram =>
            {
                if (random.Next(100) >= LossPercent)
                    queue.Enqueue((now + Delay, datagram.ToArray()));
            };
        var sender = new KcpSession(Conversation, settings, 0, CreateLink(toReceiver));
        var receiver = new KcpSession(Conversation, settings, 0, CreateLink(toSender));
        var received = new ByteBuffer(Size);
        sender.Send(new byte[Size]);
        for (; received.Unread.Length < Size; now++)
        {
            while (toReceiver.TryPeek(out var first) && first.ArrivalTime <= now)
                receiver.ProcessDatagram(toReceiver.Dequeue().Datagram, (uint)now, received);
            while (toSender.TryPeek(out var first) && first.ArrivalTime <= now)
                sender.ProcessDatagram(toSender.Dequeue().Datagram, (uint)now, new());
            sender.Flush((uint)now);
            receiver.Flush((uint)now);
        }
        return now;
    }

    static long SimulateIdealSender(Random random)
    {
        int segments = (Size + settings.MaxSegmentSize - 1) / settings.MaxSegmentSize;
        var resultTimes = new long[segments]; // when the sender learns the result of the latest attempt; 0 if there was none
        var hasArrived = new bool[segments];
        int oldest = 0;
        for (long now = 1; ; now++)
        {
            for (int i = oldest; i < Math.Min(oldest + Window, segments); i++)
            {
                if (resultTimes[i] > now || resultTimes[i] > 0 && hasArrived[i])
                    continue;
                (resultTimes[i], hasArrived[i]) = (now + 2 * Delay, random.Next(100) >= LossPercent);
            }
            while (oldest < segments && hasArrived[oldest] && resultTimes[oldest] <= now + 1)
                oldest++;
            if (oldest == segments)
                return now - Delay;
        }
    }
}
