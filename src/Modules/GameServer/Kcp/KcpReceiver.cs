using Modules.GameServer.Frames;

namespace Modules.GameServer.Kcp;

/// <summary>Restores the order of the received segments and records which of them must be acknowledged.</summary>
sealed class KcpReceiver(int window)
{
    readonly KcpSegments earlySegments = new(window);
    readonly List<(uint Number, uint Timestamp)> pendingAcknowledgments = [];

    /// <summary>Gets the number of the next segment to deliver.</summary>
    public uint NextNumber { get; private set; }

    /// <summary>
    /// Processes a segment. If it is the next one, it is delivered together with the stored segments that follow it.
    /// </summary>
    public void Accept(in KcpHeader header, ReadOnlySpan<byte> data, ByteBuffer receivedData)
    {
        int offset = (int)(header.SequenceNumber - NextNumber);
        if (offset >= window)
            return;
        // Acknowledge repeated segments, too: the first acknowledgement may have been lost.
        pendingAcknowledgments.Add((header.SequenceNumber, header.Timestamp));
        if (offset > 0)
            earlySegments[header.SequenceNumber] ??= earlySegments.Rent(data);
        if (offset != 0)
            return;
        receivedData.Append(data);
        for (NextNumber++; earlySegments[NextNumber] is { } segment; NextNumber++)
        {
            receivedData.Append(segment.Data);
            earlySegments.Return(ref earlySegments[NextNumber]);
        }
    }

    public void Acknowledge(KcpHeader header, KcpDatagram datagram)
    {
        foreach (var (number, timestamp) in pendingAcknowledgments)
            datagram.Add(
                header with
                {
                    Command = KcpCommand.Acknowledge,
                    SequenceNumber = number,
                    Timestamp = timestamp,
                },
                default
            );
        pendingAcknowledgments.Clear();
    }
}
