namespace Logging;

/// <summary>
/// Threads that write the records of asynchronous loggers. After a record, a worker polls the queue for a short time, so that log
/// calls do not have to wake it. Then it sleeps. Workers write one at a time, which keeps the records in order.
/// </summary>
public sealed class WorkerPool : IDisposable
{
    const int MaxPollInterval = 4;
    const int PollsBeforeSleep = 16;
    static readonly TimeSpan FlushTimeout = TimeSpan.FromSeconds(5);

    readonly RecordQueue queue;
    readonly Thread[] workers;
    readonly AutoResetEvent wake = new(false);
    volatile bool isAsleep;
    volatile bool isClosing;

    // Held by the worker that is writing.
    readonly Lock writeLock = new();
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
            workers[i] = new Thread(() => Run(onThreadStart)) { IsBackground = true, Name = "log" };
            workers[i].Start();
        }
    }

    /// <summary>Queues a record. Returns false if the pool is closed; the caller must then write the record.</summary>
    internal bool TryAdd(IRecordTarget target, in LogRecord record, AsyncOverflowPolicy? policy)
    {
        RecordQueue.Outcome outcome = queue.Add(target, record, policy);
        for (var spinWait = new SpinWait(); outcome == RecordQueue.Outcome.Full; outcome = queue.Add(target, record, policy))
        {
            // A worker that writes a log record itself cannot wait for free space.
            if (writeLock.IsHeldByCurrentThread)
                policy = null;
            wake.Set();
            spinWait.SpinOnce();
        }
        if (isAsleep)
        {
            isAsleep = false;
            wake.Set();
        }
        return outcome == RecordQueue.Outcome.Added;
    }

    /// <summary>
    /// Flushes a logger after all records of the current batch are written. Must be called by the worker that is writing.
    /// </summary>
    internal void FlushWhenEmpty(Logger logger)
    {
        if (!unflushed.Contains(logger))
            unflushed.Add(logger);
    }

    /// <summary>
    /// Waits until all queued records are written, but at most five seconds, because a sink can block, for example on a stopped
    /// terminal. If the worker that is writing calls the method, it returns immediately.
    /// </summary>
    internal void WaitUntilWritten()
    {
        if (writeLock.IsHeldByCurrentThread)
            return;
        var marker = new FlushMarker();
        if (!TryAdd(marker, default, policy: null))
            return;
        wake.Set();
        marker.Reached.Wait(FlushTimeout);
    }

    /// <summary>Writes the queued records and stops the threads. Loggers of this pool then write on the calling thread.</summary>
    public void Dispose()
    {
        isClosing = true;
        foreach (Thread worker in workers)
        {
            while (!worker.Join(1))
                wake.Set();
        }
    }

    void Run(Action? onThreadStart)
    {
        try
        {
            onThreadStart?.Invoke();
        }
        catch (Exception exception)
        {
            LogErrors.Report("thread start callback failed", exception);
        }

        int pollCount = 0;
        while (true)
        {
            if (WriteQueued())
                pollCount = 0;
            else if (isClosing && queue.TryClose())
                return;
            else if (pollCount++ < PollsBeforeSleep)
                wake.WaitOne(Math.Min(pollCount, MaxPollInterval));
            else
            {
                isAsleep = true;
                if (!WriteQueued())
                    wake.WaitOne();
                pollCount = 0;
            }
        }
    }

    bool WriteQueued()
    {
        lock (writeLock)
        {
            if (!queue.Deliver())
                return false;
            foreach (Logger logger in unflushed)
                logger.FlushSinks();
            unflushed.Clear();
            return true;
        }
    }

    /// <summary>A queue entry that signals when all earlier records are written.</summary>
    sealed class FlushMarker : IRecordTarget
    {
        public readonly ManualResetEventSlim Reached = new();

        public string Name => "";

        public void Receive(in LogRecord record) => Reached.Set();
    }
}
