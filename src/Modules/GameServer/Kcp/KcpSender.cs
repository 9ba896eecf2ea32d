namespace Modules.GameServer.Kcp;

/// <summary>Splits the stream into segments and sends each of them until the peer has acknowledged it.</summary>
sealed class KcpSender(KcpSettings settings)
{
    /// <summary>
    /// The maximum number of segments of a message. Peers process a message only when it is complete, so all its segments must
    /// fit in the smallest window.
    /// </summary>
    const int MaxFragments = KcpSettings.MinReceiveWindow - 1;

    /// <summary>
    /// The number of resends after which only the time-out of a segment counts. Before, a segment is also resent when later
    /// segments were acknowledged first.
    /// </summary>
    const int MaxFastResends = 5;

    readonly KcpSegments inFlight = new(settings.EffectiveSendWindow);
    readonly Queue<KcpSegment> sendQueue = [];
    readonly KcpRoundTrip roundTrip = new(settings.NoDelay > 0);
    readonly KcpCongestion? congestion = settings.NoCongestionControl > 0 ? null : new(settings.MaxSegmentSize);

    // The range of unacknowledged segments: the oldest number, and the next number to send.
    uint oldestNumber;
    uint nextNumber;

    /// <summary>
    /// Gets the number of queued bytes that have not been sent yet. Each segment counts as full, so the actual number can be
    /// smaller.
    /// </summary>
    public long PendingBytes => (long)sendQueue.Count * settings.MaxSegmentSize;

    public int PeerWindow { get; set; } = KcpSettings.MinReceiveWindow;

    public void Send(ReadOnlySpan<byte> data)
    {
        int maxSegmentSize = settings.MaxSegmentSize;
        while (!data.IsEmpty)
        {
            int fragments = Math.Min(MaxFragments, (data.Length + maxSegmentSize - 1) / maxSegmentSize);
            while (fragments-- > 0)
            {
                KcpSegment segment = inFlight.Rent(data[..Math.Min(maxSegmentSize, data.Length)]);
                (segment.Fragment, segment.SendCount) = ((byte)fragments, 0);
                sendQueue.Enqueue(segment);
                data = data[segment.Data.Length..];
            }
        }
    }

    /// <summary>Marks all segments before this number as acknowledged.</summary>
    public void AcknowledgeBefore(uint number)
    {
        if (number - oldestNumber > nextNumber - oldestNumber)
            return;
        bool isAnyAcknowledged = oldestNumber != number;
        for (; oldestNumber != number; oldestNumber++)
            inFlight.Return(ref inFlight[oldestNumber]);
        if (isAnyAcknowledged)
            congestion?.OnAcknowledged(PeerWindow);
    }

    /// <param name="timestamp">The time at which the acknowledged segment was sent.</param>
    public void Acknowledge(uint number, uint timestamp, uint now)
    {
        if (number - oldestNumber >= nextNumber - oldestNumber || inFlight[number] is null)
            return;
        if ((int)(now - timestamp) >= 0)
            roundTrip.Add((int)(now - timestamp));
        inFlight.Return(ref inFlight[number]);
        for (uint earlier = oldestNumber; earlier != number; earlier++)
            if (inFlight[earlier] is { } segment && (int)(timestamp - segment.LastSendTime) >= 0)
                segment.LaterAcknowledgments++;
        uint firstPending = oldestNumber;
        while (firstPending != nextNumber && inFlight[firstPending] is null)
            firstPending++;
        AcknowledgeBefore(firstPending);
    }

    public void Flush(KcpHeader header, uint now, KcpDatagram datagram)
    {
        int window = Math.Min(settings.EffectiveSendWindow, PeerWindow);
        if (congestion is not null)
            window = Math.Min(window, congestion.Window);
        while (nextNumber - oldestNumber < window && sendQueue.TryDequeue(out KcpSegment? segment))
            inFlight[nextNumber++] = segment;

        bool hasTimeout = false;
        bool hasFastResend = false;
        for (uint number = oldestNumber; number != nextNumber; number++)
        {
            if (inFlight[number] is not { } segment)
                continue;
            if (segment.SendCount == 0)
                segment.Timeout = roundTrip.Timeout + (settings.NoDelay > 0 ? 0 : roundTrip.Timeout / 8);
            else if ((int)(now - segment.ResendTime) >= 0)
            {
                segment.Timeout += GetTimeoutIncrease(segment.Timeout);
                hasTimeout = true;
            }
            else if (
                settings.Resend > 0
                && segment.LaterAcknowledgments >= settings.Resend
                && segment.SendCount <= MaxFastResends
            )
                hasFastResend = true;
            else
                continue;
            segment.SendCount++;
            segment.LaterAcknowledgments = 0;
            segment.LastSendTime = now;
            segment.ResendTime = now + (uint)segment.Timeout;
            datagram.Add(
                header with
                {
                    Command = KcpCommand.Push,
                    Fragment = segment.Fragment,
                    Timestamp = now,
                    SequenceNumber = number,
                    Length = segment.Data.Length,
                },
                segment.Data
            );
        }
        if (hasFastResend)
            congestion?.OnFastResend((int)(nextNumber - oldestNumber), settings.Resend);
        if (hasTimeout)
            congestion?.OnTimeout(window);
    }

    /// <summary>Returns the number of milliseconds by which the time-out of a segment grows after it has expired.</summary>
    int GetTimeoutIncrease(int timeout) =>
        settings.NoDelay switch
        {
            <= 0 => Math.Max(timeout, roundTrip.Timeout),
            1 => timeout / 2,
            _ => roundTrip.Timeout / 2,
        };
}
