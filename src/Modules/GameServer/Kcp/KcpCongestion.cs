namespace Modules.GameServer.Kcp;

/// <summary>
/// Limits the number of unacknowledged segments to what the network seems to support. The limit first grows fast, then slowly,
/// and is reduced after a loss.
/// </summary>
sealed class KcpCongestion(int segmentSize)
{
    const int LeastThreshold = 2;

    int threshold = LeastThreshold;
    int bytes;

    public int Window { get; private set; } = 1;

    public void Acknowledged(int peerWindow)
    {
        if (Window >= peerWindow)
            return;
        bytes = Math.Max(bytes, segmentSize);
        if (Window < threshold)
        {
            Window++;
            bytes += segmentSize;
        }
        else
        {
            bytes += segmentSize * segmentSize / bytes + segmentSize / 16;
            if ((Window + 1) * segmentSize <= bytes)
                Window++;
        }
    }

    public void Overtaken(int underWay, int resend)
    {
        threshold = Math.Max(underWay / 2, LeastThreshold);
        Window = threshold + resend;
        bytes = Window * segmentSize;
    }

    public void TimedOut(int window)
    {
        threshold = Math.Max(window / 2, LeastThreshold);
        Window = 1;
        bytes = segmentSize;
    }
}
