using Modules.GameServer.Frames;

namespace Modules.GameServer.Kcp;

/// <summary>
/// One side of a KCP conversation: a reliable and ordered stream of bytes over datagrams, which can be lost, duplicated and
/// reordered. The owner transfers the datagrams and provides the time in milliseconds, which may wrap around.
/// </summary>
sealed class KcpSession
{
    const uint MinProbeInterval = 7_000;
    const uint MaxProbeInterval = 120_000;

    readonly uint conversation;
    readonly KcpSettings settings;
    readonly KcpSender sender;
    readonly KcpReceiver receiver;
    readonly KcpDatagram datagram;
    uint lastFlushTime;
    bool isWindowRequested;
    uint nextProbeTime;
    uint probeInterval;

    public KcpSession(uint conversation, KcpSettings settings, uint now, KcpOutput output)
    {
        (this.conversation, this.settings) = (conversation, settings);
        sender = new(settings);
        receiver = new(settings.EffectiveReceiveWindow);
        datagram = new(settings.Mtu, output);
        lastFlushTime = now - (uint)settings.FlushInterval;
    }

    /// <inheritdoc cref="KcpSender.PendingBytes"/>
    public long PendingBytes => sender.PendingBytes;

    /// <summary>Queues any number of bytes. The next flush sends them, as far as the windows allow.</summary>
    public void Send(ReadOnlySpan<byte> data) => sender.Send(data);

    /// <summary>
    /// Processes a datagram and appends the completed data to <paramref name="receivedData"/>. Returns false if a segment is
    /// invalid or belongs to another conversation; the remainder of the datagram is then ignored.
    /// </summary>
    public bool ProcessDatagram(ReadOnlySpan<byte> input, uint now, ByteBuffer receivedData)
    {
        while (!input.IsEmpty)
        {
            if (!KcpHeader.TryRead(ref input, out KcpHeader header, out var data) || header.Conversation != conversation)
                return false;
            sender.PeerWindow = header.Window;
            sender.AcknowledgeBefore(header.NextExpected);
            switch (header.Command)
            {
                case KcpCommand.Acknowledge:
                    sender.Acknowledge(header.SequenceNumber, header.Timestamp, now);
                    break;
                case KcpCommand.Push:
                    receiver.Accept(header, data, receivedData);
                    break;
                case KcpCommand.RequestWindow:
                    isWindowRequested = true;
                    break;
            }
        }
        return true;
    }

    /// <summary>Flushes the session if its flush interval has passed.</summary>
    public void Update(uint now)
    {
        if (now - lastFlushTime >= settings.FlushInterval)
            Flush(now);
    }

    /// <summary>Sends acknowledgements, new segments and segments that are probably lost.</summary>
    public void Flush(uint now)
    {
        lastFlushTime = now;
        // Received data is delivered immediately, so the entire window is always free.
        var header = new KcpHeader(
            conversation,
            default,
            0,
            (ushort)settings.EffectiveReceiveWindow,
            0,
            0,
            receiver.NextNumber,
            0
        );
        receiver.Acknowledge(header, datagram);
        if (ShouldSendProbe(now))
            datagram.Add(header with { Command = KcpCommand.RequestWindow }, default);
        if (isWindowRequested)
            datagram.Add(header with { Command = KcpCommand.ReportWindow }, default);
        isWindowRequested = false;
        sender.Flush(header, now, datagram);
        datagram.Send();
    }

    /// <summary>
    /// Returns whether to ask the peer for its window. A peer reports only once that its closed window is open again, and this
    /// message can get lost.
    /// </summary>
    bool ShouldSendProbe(uint now)
    {
        if (sender.PeerWindow > 0)
        {
            probeInterval = 0;
            return false;
        }
        bool isDue = probeInterval > 0 && (int)(now - nextProbeTime) >= 0;
        if (probeInterval > 0 && !isDue)
            return false;
        probeInterval = isDue ? Math.Min(probeInterval + probeInterval / 2, MaxProbeInterval) : MinProbeInterval;
        nextProbeTime = now + probeInterval;
        return isDue;
    }
}
