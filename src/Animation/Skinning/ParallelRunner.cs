namespace Engine.Animation;

/// <summary>
/// Runs independent tasks on all CPU cores. The caller also works on them and returns when all are complete. No managed memory is
/// allocated.
/// </summary>
sealed class ParallelRunner(Action<int> task) : IThreadPoolWorkItem
{
    readonly int maxHelpers = Environment.ProcessorCount - 1;
    Exception? exception;

    /// <summary>
    /// The number of tasks that no thread has started yet. The value is decremented, so a worker thread that starts late does no
    /// harm, even if the next run has begun.
    /// </summary>
    int pending;
    int unfinishedCount;

    public void Run(int count)
    {
        if (count == 0)
            return;
        exception = null;
        unfinishedCount = count;
        Interlocked.Exchange(ref pending, count);
        for (int i = 0; i < Math.Min(maxHelpers, count - 1); i++)
            ThreadPool.UnsafeQueueUserWorkItem(this, preferLocal: false);
        Execute();
        var spin = new SpinWait();
        while (Volatile.Read(ref unfinishedCount) > 0)
            spin.SpinOnce(sleep1Threshold: -1);
        if (exception is not null)
            throw new AggregateException(exception);
    }

    public void Execute()
    {
        int index;
        while ((index = Interlocked.Decrement(ref pending)) >= 0)
        {
            try
            {
                task(index);
            }
            catch (Exception e)
            {
                exception = e;
            }
            Interlocked.Decrement(ref unfinishedCount);
        }
    }
}
