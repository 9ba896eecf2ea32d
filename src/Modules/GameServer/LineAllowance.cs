namespace Modules.GameServer;

/// <summary>
/// How much may be logged of a connection: a server can have a line written with each of its messages, and would fill the disk.
/// What is left out is counted.
/// </summary>
sealed class LineAllowance
{
    const int MostInASecond = 200;

    long begin;
    int taken;
    int leftOut;

    /// <summary>Takes one more line, if there is room for it.</summary>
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

    /// <summary>How many lines were refused since this was asked last.</summary>
    public int TakeLeftOut()
    {
        int count = leftOut;
        leftOut = 0;
        return count;
    }
}
