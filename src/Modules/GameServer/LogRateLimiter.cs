namespace Modules.GameServer;

/// <summary>
/// Limits how many lines a connection writes to the log per second. Otherwise a server could fill the disk by causing a line with
/// each of its messages. Omitted lines are counted.
/// </summary>
sealed class LogRateLimiter
{
    const int MaxLinesPerSecond = 200;

    long windowStart;
    int lineCount;
    int omittedCount;

    /// <summary>Returns whether another line may be written, and counts it.</summary>
    public bool TryAcquire()
    {
        long now = Environment.TickCount64;
        if (now - windowStart >= 1000)
            (windowStart, lineCount) = (now, 0);
        if (lineCount == MaxLinesPerSecond)
        {
            omittedCount++;
            return false;
        }
        lineCount++;
        return true;
    }

    /// <summary>Returns the number of lines that were omitted since the last call.</summary>
    public int TakeOmittedCount()
    {
        int count = omittedCount;
        omittedCount = 0;
        return count;
    }
}
