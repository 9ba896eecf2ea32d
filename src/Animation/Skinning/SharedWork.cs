namespace Engine.Animation;

/// <summary>
/// Many pieces of work that do not touch each other, done by all cores together. The caller takes its share and returns when all is
/// done. It takes no managed memory.
/// </summary>
sealed class SharedWork(Action<int> piece) : IThreadPoolWorkItem
{
    readonly int helpers = Environment.ProcessorCount - 1;
    Exception? fault;

    /// <summary>How many nobody has taken yet. It counts down, so that a helper who comes late, even in the next round, does no harm.</summary>
    int waiting;
    int unfinished;

    public void Do(int count)
    {
        if (count == 0)
            return;
        fault = null;
        unfinished = count;
        Interlocked.Exchange(ref waiting, count);
        for (int i = 0; i < Math.Min(helpers, count - 1); i++)
            ThreadPool.UnsafeQueueUserWorkItem(this, preferLocal: false);
        Execute();
        var spin = new SpinWait();
        while (Volatile.Read(ref unfinished) > 0)
            spin.SpinOnce(sleep1Threshold: -1);
        if (fault is not null)
            throw new AggregateException(fault);
    }

    public void Execute()
    {
        int place;
        while ((place = Interlocked.Decrement(ref waiting)) >= 0)
        {
            try
            {
                piece(place);
            }
            catch (Exception e)
            {
                fault = e;
            }
            Interlocked.Decrement(ref unfinished);
        }
    }
}
