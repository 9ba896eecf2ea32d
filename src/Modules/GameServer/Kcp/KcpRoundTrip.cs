/*
 * Smooths the round-trip samples from KcpSender.Acknowledge into an average and a deviation, which
 * set the Timeout that KcpSender.Flush reads.
 */
namespace Modules.GameServer.Kcp;

/// <summary>Measures the round-trip time and derives from it when an unacknowledged segment counts as lost.</summary>
sealed class KcpRoundTrip(bool noDelay)
{
    const int MaxTimeout = 60_000;

    readonly int minTimeout = noDelay ? 30 : 100;
    int average;
    int deviation;

    public int Timeout { get; private set; } = 200;

    public void Add(int milliseconds)
    {
        milliseconds = Math.Min(milliseconds, MaxTimeout);
        if (average == 0)
            (average, deviation) = (milliseconds, milliseconds / 2);
        else
        {
            // Uses the average from before this sample, so it must run first.
            deviation = (3 * deviation + Math.Abs(milliseconds - average)) / 4;
            // Stays above 0, which stands for no sample yet.
            average = Math.Max(1, (7 * average + milliseconds) / 8);
        }
        // A first sample of 80 gives 80 + 4 * 40 = 240.
        Timeout = Math.Clamp(average + Math.Max(1, 4 * deviation), minTimeout, MaxTimeout);
    }
}
