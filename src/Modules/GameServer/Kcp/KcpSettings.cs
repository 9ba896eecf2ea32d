namespace Modules.GameServer.Kcp;

/// <summary>
/// The settings of a KCP session, which determine how much bandwidth it uses to reduce the latency. Invalid intervals and
/// window sizes are replaced with defaults or with the nearest valid value.
/// </summary>
/// <param name="NoDelay">
/// 0 for the standard time-outs of segments, 1 for shorter time-outs, 2 for time-outs that also grow more slowly after each loss.
/// </param>
/// <param name="Interval">
/// The minimum time in milliseconds between a flush and the next flush that a sent message triggers.
/// </param>
/// <param name="Resend">
/// The number of later segments whose acknowledgement means that a segment is lost. 0 means that only the time-out counts.
/// </param>
/// <param name="NoCongestionControl">Above 0: only the windows limit the number of unacknowledged segments.</param>
/// <param name="Mtu">The maximum size of a datagram in bytes.</param>
/// <param name="SendWindow">The maximum number of unacknowledged segments.</param>
/// <param name="ReceiveWindow">The maximum number of segments that are stored until an earlier one arrives.</param>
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
    public const int MinMtu = 50;

    /// <summary>The largest datagram in bytes that peers read.</summary>
    public const int MaxMtu = 16384;

    /// <summary>
    /// The minimum size of the receive window in segments. Peers may always send this many segments, and every message must fit
    /// in the window.
    /// </summary>
    public const int MinReceiveWindow = 128;

    const int DefaultInterval = 100;
    const int DefaultSendWindow = 32;

    public int FlushInterval => Interval < 0 ? DefaultInterval : Math.Clamp(Interval, 10, 5000);
    public int MaxSegmentSize => Mtu - KcpHeader.Size;
    public int EffectiveSendWindow => SendWindow > 0 ? Math.Min(SendWindow, ushort.MaxValue) : DefaultSendWindow;
    public int EffectiveReceiveWindow => Math.Clamp(ReceiveWindow, MinReceiveWindow, ushort.MaxValue);
}
