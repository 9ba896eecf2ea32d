namespace Engine.Animation;

/// <summary>
/// Runs independent tasks on all CPU cores. The caller also works on them and returns when all are complete. No managed memory is
/// allocated.
/// </summary>
sealed class SharedWork(Action<int> piece) : IThreadPoolWorkItem
{
    readonly int helpers = Environment.ProcessorCount - 1;
    Exception? fault;

    /// <summary>
    /// The number of tasks that no thread has started yet. The value is decremented, so a worker thread that starts late does no
    /// harm, even if the next run has begun.
    /// </summary>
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
