using Modules.GameServer.Frames;

namespace Modules.GameServer.Kcp;

/// <summary>
/// One side of a KCP conversation: a reliable and ordered stream of bytes over datagrams, which can be lost, duplicated and
/// reordered. The owner transfers the datagrams and provides the time in milliseconds, which may wrap around.
/// </summary>
sealed class KcpSession
{
    const uint FirstProbe = 7_000;
    const uint LastProbe = 120_000;

    readonly uint conversation;
    readonly KcpSettings settings;
    readonly KcpSender sender;
    readonly KcpReceiver receiver;
    readonly KcpDatagram datagram;
    uint lastFlush;
    bool peerAsksForWindow;
    uint probeAt;
    uint probeWait;

    public KcpSession(uint conversation, KcpSettings settings, uint now, KcpOutput output)
    {
        (this.conversation, this.settings) = (conversation, settings);
        sender = new(settings);
        receiver = new(settings.SegmentsReceived);
        datagram = new(settings.Mtu, output);
        lastFlush = now - (uint)settings.FlushInterval;
    }

    /// <inheritdoc cref="KcpSender.Waiting"/>
    public long Waiting => sender.Waiting;

    /// <summary>Queues any number of bytes. The next flush sends them, as far as the windows allow.</summary>
    public void Send(ReadOnlySpan<byte> data) => sender.Send(data);

    /// <summary>
    /// Processes a datagram and appends the completed data to <paramref name="delivered"/>. Returns false if a part of the
    /// datagram does not belong to this conversation; that part is ignored.
    /// </summary>
    public bool Input(ReadOnlySpan<byte> received, uint now, ByteBuffer delivered)
    {
        while (!received.IsEmpty)
        {
            if (!KcpHeader.TryRead(ref received, out KcpHeader header, out var data) || header.Conversation != conversation)
                return false;
            sender.PeerWindow = header.Window;
            sender.AcknowledgeBefore(header.NextExpected);
            switch (header.Command)
            {
                case KcpCommand.Acknowledge:
                    sender.Acknowledge(header.Number, header.Timestamp, now);
                    break;
                case KcpCommand.Push:
                    receiver.Accept(header, data, delivered);
                    break;
                case KcpCommand.AskWindow:
                    peerAsksForWindow = true;
                    break;
            }
        }
        return true;
    }

    /// <summary>Flushes the session if its flush interval has passed.</summary>
    public void Update(uint now)
    {
        if (now - lastFlush >= settings.FlushInterval)
            Flush(now);
    }

    /// <summary>Sends acknowledgements, new segments and segments that are probably lost.</summary>
    public void Flush(uint now)
    {
        lastFlush = now;
        // Received data is delivered immediately, so the entire window is always free.
        var header = new KcpHeader(conversation, default, 0, (ushort)settings.SegmentsReceived, 0, 0, receiver.Next, 0);
        receiver.Acknowledge(header, datagram);
        if (IsProbeDue(now))
            datagram.Add(header with { Command = KcpCommand.AskWindow }, default);
        if (peerAsksForWindow)
            datagram.Add(header with { Command = KcpCommand.TellWindow }, default);
        peerAsksForWindow = false;
        sender.Flush(header, now, datagram);
        datagram.Send();
    }

    /// <summary>
    /// Returns whether to ask the peer for its window. A peer reports only once that its closed window is open again, and this
    /// message can get lost.
    /// </summary>
    bool IsProbeDue(uint now)
    {
        if (sender.PeerWindow > 0)
        {
            probeWait = 0;
            return false;
        }
        bool due = probeWait > 0 && (int)(now - probeAt) >= 0;
        if (probeWait > 0 && !due)
            return false;
        probeWait = due ? Math.Min(probeWait + probeWait / 2, LastProbe) : FirstProbe;
        probeAt = now + probeWait;
        return due;
    }
}
