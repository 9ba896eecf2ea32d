namespace Modules.GameServer.Kcp;

/// <summary>
/// Limits the number of unacknowledged segments to what the network seems to support. The limit first grows fast, then slowly,
/// and is reduced after a loss.
/// </summary>
sealed class KcpCongestion(int segmentSize)
{
    const int MinThreshold = 2;

    int threshold = MinThreshold;
    int windowBytes;

    public int Window { get; private set; } = 1;

    public void OnAcknowledged(int peerWindow)
    {
        if (Window >= peerWindow)
            return;
        windowBytes = Math.Max(windowBytes, segmentSize);
        if (Window < threshold)
        {
            Window++;
            windowBytes += segmentSize;
        }
        else
        {
            windowBytes += segmentSize * segmentSize / windowBytes + segmentSize / 16;
            if ((Window + 1) * segmentSize <= windowBytes)
                Window++;
        }
    }

    public void OnFastResend(int inFlight, int resendThreshold)
    {
        threshold = Math.Max(inFlight / 2, MinThreshold);
        Window = threshold + resendThreshold;
        windowBytes = Window * segmentSize;
    }

    public void OnTimeout(int window)
    {
        threshold = Math.Max(window / 2, MinThreshold);
        Window = 1;
        windowBytes = segmentSize;
    }
}
