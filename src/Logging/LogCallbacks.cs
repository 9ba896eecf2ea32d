namespace Logging;

/// <summary>Passes the records of callback sinks to the main thread, which delivers them once per frame.</summary>
public static class LogCallbacks
{
    static readonly RecordQueue queue = new(capacity: 102400);
    static bool isDelivering;

    /// <summary>Gets or sets the managed ID of the main thread. The default is the first thread of the process.</summary>
    public static int MainThreadId { get; set; } = 1;

    /// <summary>
    /// Gets whether a callback is running on the main thread. Records logged during that time are marked as echoes.
    /// </summary>
    internal static bool IsCallbackRunning { get; private set; }

    /// <summary>Calls a callback that may itself write log records. Must be called on the main thread.</summary>
    public static void Invoke<T>(T records, Action<T> callback)
    {
        bool isOutermost = !IsCallbackRunning;
        IsCallbackRunning = true;
        try
        {
            callback(records);
        }
        finally
        {
            IsCallbackRunning = !isOutermost;
        }
    }

    /// <summary>Calls the callbacks of all queued records. Must be called on the main thread.</summary>
    public static void Deliver()
    {
        if (isDelivering)
            return;
        isDelivering = true;
        try
        {
            queue.Deliver();
        }
        finally
        {
            isDelivering = false;
        }
    }

    internal static void Send(IRecordTarget sink, in LogRecord record)
    {
        if (Environment.CurrentManagedThreadId != MainThreadId)
        {
            queue.Add(sink, record, AsyncOverflowPolicy.OverrunOldest);
            return;
        }
        Deliver();
        sink.Receive(record);
    }
}
