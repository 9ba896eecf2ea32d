using Modules.GameServer.Frames;

namespace Modules.GameServer.Kcp;

/// <summary>Puts the segments that arrive into their order and remembers which to acknowledge.</summary>
sealed class KcpReceiver(int window)
{
    readonly KcpSegments early = new(window);
    readonly List<(uint Number, uint Timestamp)> toAcknowledge = [];

    /// <summary>Everything before this number has been delivered.</summary>
    public uint Next { get; private set; }

    /// <summary>Takes a segment and delivers it and what waited for it.</summary>
    public void Accept(in KcpHeader header, ReadOnlySpan<byte> data, ByteBuffer delivered)
    {
        int ahead = (int)(header.Number - Next);
        if (ahead >= window)
            return;
        // Also one that came before: its acknowledgement may be what got lost.
        toAcknowledge.Add((header.Number, header.Timestamp));
        if (ahead > 0)
            early[header.Number] ??= early.Rent(data);
        if (ahead != 0)
            return;
        delivered.Append(data);
        for (Next++; early[Next] is { } waiting; Next++)
        {
            delivered.Append(waiting.Data);
            early.Return(ref early[Next]);
        }
    }

    public void Acknowledge(KcpHeader header, KcpDatagram datagram)
    {
        foreach (var (number, timestamp) in toAcknowledge)
            datagram.Add(header with { Command = KcpCommand.Acknowledge, Number = number, Timestamp = timestamp }, default);
        toAcknowledge.Clear();
    }
}
