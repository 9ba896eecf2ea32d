namespace Modules.GameServer.Kcp;

/// <summary>How a session trades bandwidth for speed. Values that make no sense leave the protocol's defaults in force.</summary>
/// <param name="NoDelay">Above 0: resends after shorter times; 2 and more: these grow more slowly too.</param>
/// <param name="Interval">Milliseconds between two flushes of its own.</param>
/// <param name="Resend">So many later segments acknowledged mean that one is lost; 0 waits for its time to run out.</param>
/// <param name="NoCongestionControl">Above 0: only the windows limit what is under way.</param>
/// <param name="Mtu">The largest datagram in bytes.</param>
/// <param name="SendWindow">Segments under way at most.</param>
/// <param name="ReceiveWindow">Segments kept for want of an earlier one at most.</param>
readonly record struct KcpSettings(
    int NoDelay,
    int Interval,
    int Resend,
    int NoCongestionControl,
    int Mtu,
    int SendWindow,
    int ReceiveWindow
)
{
    public const int LeastMtu = 50;

    /// <summary>Peers read no larger datagrams.</summary>
    public const int LargestMtu = 16384;

    /// <summary>Peers may always send this many, and messages may be as long.</summary>
    public const int LeastReceiveWindow = 128;

    const int DefaultInterval = 100;
    const int DefaultSendWindow = 32;

    public int FlushInterval => Interval < 0 ? DefaultInterval : Math.Clamp(Interval, 10, 5000);
    public int LargestSegment => Mtu - KcpHeader.Size;
    public int SegmentsSent => SendWindow > 0 ? Math.Min(SendWindow, ushort.MaxValue) : DefaultSendWindow;
    public int SegmentsReceived => Math.Clamp(ReceiveWindow, LeastReceiveWindow, ushort.MaxValue);
}
