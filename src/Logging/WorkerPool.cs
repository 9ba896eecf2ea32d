namespace Logging;

/// <summary>
/// Writes the records of asynchronous loggers behind their callers' backs. While records come, a worker looks for more
/// every few milliseconds, so that a log call does not pay for waking it; after a quiet while it sleeps until it is woken.
/// Several workers take turns, which keeps the records in order.
/// </summary>
public sealed class WorkerPool : IDisposable
{
    const int LongestPause = 4;
    const int LooksBeforeSleep = 16;
    static readonly TimeSpan LongestFlush = TimeSpan.FromSeconds(5);

    readonly RecordQueue queue;
    readonly Thread[] workers;
    readonly AutoResetEvent wake = new(false);
    volatile bool isAsleep;
    volatile bool isClosing;

    // Held by the worker whose turn it is.
    readonly Lock turn = new();
    readonly List<Logger> unflushed = [];

    public WorkerPool(int queueSize, int threadCount, Action? onThreadStart = null)
    {
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(queueSize);
        ArgumentOutOfRangeException.ThrowIfNegativeOrZero(threadCount);
        ArgumentOutOfRangeException.ThrowIfGreaterThan(threadCount, 1000);
        queue = new(queueSize);
        workers = new Thread[threadCount];
        for (int i = 0; i < threadCount; i++)
        {
            workers[i] = new Thread(() => Work(onThreadStart)) { IsBackground = true, Name = "log" };
            workers[i].Start();
        }
    }

    /// <summary>Queues a record; false after the pool was closed, when the caller has to write it.</summary>
    internal bool TryAdd(IRecordTarget target, in LogRecord record, AsyncOverflowPolicy? policy)
    {
        RecordQueue.Outcome outcome = queue.Add(target, record, policy);
        for (var pause = new SpinWait(); outcome == RecordQueue.Outcome.Full; outcome = queue.Add(target, record, policy))
        {
            // A worker that logs cannot wait for itself to make room.
            if (turn.IsHeldByCurrentThread)
                policy = null;
            wake.Set();
            pause.SpinOnce();
        }
        if (isAsleep)
        {
            isAsleep = false;
            wake.Set();
        }
        return outcome == RecordQueue.Outcome.Added;
    }

    /// <summary>Has the logger flushed once the queue has run empty. For the worker that writes its record.</summary>
    internal void FlushWhenEmpty(Logger logger)
    {
        if (!unflushed.Contains(logger))
            unflushed.Add(logger);
    }

    /// <summary>Waits until everything queued so far is written, but not for ever: a sink can hang on a stopped terminal.</summary>
    internal void WaitUntilWritten()
    {
        if (turn.IsHeldByCurrentThread)
            return;
        var mark = new Mark();
        if (!TryAdd(mark, default, policy: null))
            return;
        wake.Set();
        mark.Reached.Wait(LongestFlush);
    }

    /// <summary>Writes what is queued and ends the workers. Loggers of this pool write by themselves from then on.</summary>
    public void Dispose()
    {
        isClosing = true;
        foreach (Thread worker in workers)
        {
            while (!worker.Join(1))
                wake.Set();
        }
    }

    void Work(Action? onThreadStart)
    {
        try
        {
            onThreadStart?.Invoke();
        }
        catch (Exception fault)
        {
            LogFaults.Report("the thread-start callback failed", fault);
        }

        int looks = 0;
        while (true)
        {
            if (WriteQueued())
                looks = 0;
            else if (isClosing && queue.TryClose())
                return;
            else if (looks++ < LooksBeforeSleep)
                wake.WaitOne(Math.Min(looks, LongestPause));
            else
            {
                isAsleep = true;
                if (!WriteQueued())
                    wake.WaitOne();
                looks = 0;
            }
        }
    }

    bool WriteQueued()
    {
        lock (turn)
        {
            if (!queue.Deliver())
                return false;
            foreach (Logger logger in unflushed)
                logger.FlushSinks();
            unflushed.Clear();
            return true;
        }
    }

    /// <summary>Travels through the queue to tell that all before it is written.</summary>
    sealed class Mark : IRecordTarget
    {
        public readonly ManualResetEventSlim Reached = new();

        public string Name => "";

        public void Receive(in LogRecord record) => Reached.Set();
    }
}
