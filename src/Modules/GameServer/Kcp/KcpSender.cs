namespace Modules.GameServer.Kcp;

/// <summary>Sends the stream in segments, and each again until the peer has acknowledged it.</summary>
sealed class KcpSender(KcpSettings settings)
{
    /// <summary>Peers put a message together before they look at it, so its segments must fit the smallest window.</summary>
    const int MostFragments = KcpSettings.LeastReceiveWindow - 1;

    /// <summary>After so many sendings only time decides; acknowledgements that overtake may have another reason.</summary>
    const int MostEarlyResends = 5;

    readonly KcpSegments underWay = new(settings.SegmentsSent);
    readonly Queue<KcpSegment> waiting = [];
    readonly KcpRoundTrip roundTrip = new(settings.NoDelay > 0);
    readonly KcpCongestion? congestion = settings.NoCongestionControl > 0 ? null : new(settings.LargestSegment);

    // The segments under way: from the first that is not acknowledged up to the next to come.
    uint oldest;
    uint next;

    /// <summary>How many bytes wait for the peer's window, at most.</summary>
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

    /// <summary>The peer has everything before this number.</summary>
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

    /// <param name="timestamp">When the segment that arrived was sent.</param>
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

    /// <summary>How much longer to wait after a segment has timed out.</summary>
    int Patience(int timeout) =>
        settings.NoDelay switch
        {
            <= 0 => Math.Max(timeout, roundTrip.Timeout),
            1 => timeout / 2,
            _ => roundTrip.Timeout / 2,
        };
}
