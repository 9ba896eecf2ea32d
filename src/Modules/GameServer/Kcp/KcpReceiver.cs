using Modules.GameServer.Frames;

namespace Modules.GameServer.Kcp;

/// <summary>Restores the order of the received segments and records which of them must be acknowledged.</summary>
sealed class KcpReceiver(int window)
{
    readonly KcpSegments early = new(window);
    readonly List<(uint Number, uint Timestamp)> toAcknowledge = [];

    /// <summary>Gets the number of the next segment to deliver.</summary>
    public uint Next { get; private set; }

    /// <summary>
    /// Processes a segment. If it is the next one, it is delivered together with the stored segments that follow it.
    /// </summary>
    public void Accept(in KcpHeader header, ReadOnlySpan<byte> data, ByteBuffer delivered)
    {
        int ahead = (int)(header.Number - Next);
        if (ahead >= window)
            return;
        // Acknowledge repeated segments, too: the first acknowledgement may have been lost.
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
