namespace Modules.GameServer.Kcp;

/// <summary>Splits the stream into segments and sends each of them until the peer has acknowledged it.</summary>
sealed class KcpSender(KcpSettings settings)
{
    /// <summary>
    /// The maximum number of segments of a message. Peers process a message only when it is complete, so all its segments must
    /// fit in the smallest window.
    /// </summary>
    const int MostFragments = KcpSettings.LeastReceiveWindow - 1;

    /// <summary>
    /// The number of times a segment can be resent because later segments were acknowledged first. After that, only its time-out
    /// counts.
    /// </summary>
    const int MostEarlyResends = 5;

    readonly KcpSegments underWay = new(settings.SegmentsSent);
    readonly Queue<KcpSegment> waiting = [];
    readonly KcpRoundTrip roundTrip = new(settings.NoDelay > 0);
    readonly KcpCongestion? congestion = settings.NoCongestionControl > 0 ? null : new(settings.LargestSegment);

    // The range of unacknowledged segments: the oldest number, and the next number to send.
    uint oldest;
    uint next;

    /// <summary>
    /// Gets the approximate number of bytes that wait for space in the peer's window. The actual number may be smaller.
    /// </summary>
    public long Waiting => (long)waiting.Count * settings.LargestSegment;

    public int PeerWindow { get; set; } = KcpSettings.LeastReceiveWindow;

    public void Send(ReadOnlySpan<byte> data)
    {
        int largest = settings.LargestSegment;
        while (!data.IsEmpty)
        {
            int fragments = Math.Min(MostFragments, (data.Length + largest - 1) / largest);
            while (fragments-- > 0)
            {
                KcpSegment segment = underWay.Rent(data[..Math.Min(largest, data.Length)]);
                (segment.Fragment, segment.Sends) = ((byte)fragments, 0);
                waiting.Enqueue(segment);
                data = data[segment.Data.Length..];
            }
        }
    }

    /// <summary>Marks all segments before this number as acknowledged.</summary>
    public void AcknowledgeBefore(uint number)
    {
        if (number - oldest > next - oldest)
            return;
        bool any = oldest != number;
        for (; oldest != number; oldest++)
            underWay.Return(ref underWay[oldest]);
        if (any)
            congestion?.Acknowledged(PeerWindow);
    }

    /// <param name="timestamp">The time at which the acknowledged segment was sent.</param>
    public void Acknowledge(uint number, uint timestamp, uint now)
    {
        if (number - oldest >= next - oldest || underWay[number] is null)
            return;
        if ((int)(now - timestamp) >= 0)
            roundTrip.Add((int)(now - timestamp));
        underWay.Return(ref underWay[number]);
        for (uint earlier = oldest; earlier != number; earlier++)
            if (underWay[earlier] is { } segment && (int)(timestamp - segment.LastSent) >= 0)
                segment.Overtaken++;
        uint complete = oldest;
        while (complete != next && underWay[complete] is null)
            complete++;
        AcknowledgeBefore(complete);
    }

    public void Flush(KcpHeader header, uint now, KcpDatagram datagram)
    {
        int window = Math.Min(settings.SegmentsSent, PeerWindow);
        if (congestion is not null)
            window = Math.Min(window, congestion.Window);
        while (next - oldest < window && waiting.TryDequeue(out KcpSegment? segment))
            underWay[next++] = segment;

        bool timedOut = false;
        bool overtaken = false;
        for (uint number = oldest; number != next; number++)
        {
            if (underWay[number] is not { } segment)
                continue;
            if (segment.Sends == 0)
                segment.Timeout = roundTrip.Timeout + (settings.NoDelay > 0 ? 0 : roundTrip.Timeout / 8);
            else if ((int)(now - segment.ResendAt) >= 0)
            {
                segment.Timeout += Patience(segment.Timeout);
                timedOut = true;
            }
            else if (settings.Resend > 0 && segment.Overtaken >= settings.Resend && segment.Sends <= MostEarlyResends)
                overtaken = true;
            else
                continue;
            segment.Sends++;
            segment.Overtaken = 0;
            segment.LastSent = now;
            segment.ResendAt = now + (uint)segment.Timeout;
            datagram.Add(
                header with
                {
                    Command = KcpCommand.Push,
                    Fragment = segment.Fragment,
                    Timestamp = now,
                    Number = number,
                    Length = segment.Data.Length,
                },
                segment.Data
            );
        }
        if (overtaken)
            congestion?.Overtaken((int)(next - oldest), settings.Resend);
        if (timedOut)
            congestion?.TimedOut(window);
    }

    /// <summary>Returns the number of milliseconds by which the time-out of a segment grows after it has expired.</summary>
    int Patience(int timeout) =>
        settings.NoDelay switch
        {
            <= 0 => Math.Max(timeout, roundTrip.Timeout),
            1 => timeout / 2,
            _ => roundTrip.Timeout / 2,
        };
}
