namespace Modules.GameServer;

/// <summary>
/// Limits how many lines a connection writes to the log per second. Otherwise a server could fill the disk by causing a line with
/// each of its messages. Omitted lines are counted.
/// </summary>
sealed class LineAllowance
{
    const int MostInASecond = 200;

    long begin;
    int taken;
    int leftOut;

    /// <summary>Returns whether another line may be written, and counts it.</summary>
    public bool TryTake()
    {
        long now = Environment.TickCount64;
        if (now - begin >= 1000)
            (begin, taken) = (now, 0);
        if (taken == MostInASecond)
        {
            leftOut++;
            return false;
        }
        taken++;
        return true;
    }

    /// <summary>Returns the number of lines that were omitted since the last call.</summary>
    public int TakeLeftOut()
    {
        int count = leftOut;
        leftOut = 0;
        return count;
    }
}
