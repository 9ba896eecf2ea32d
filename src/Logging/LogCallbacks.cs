namespace Logging;

/// <summary>
/// Runs the callbacks of callback sinks on the main thread. Records from other threads are queued until the main thread calls
/// <see cref="Deliver"/>.
/// </summary>
public static class LogCallbacks
{
    static readonly RecordQueue queue = new(capacity: 102400);
    static bool isDelivering;

    /// <summary>Gets or sets the managed ID of the main thread. The default is the first thread of the process.</summary>
    public static int MainThreadId { get; set; } = 1;

    /// <summary>
    /// Gets whether a log callback is running. Records that the main thread logs during that time are not passed to callbacks.
    /// </summary>
    internal static bool IsCallbackRunning { get; private set; }

    /// <summary>
    /// Runs a log callback. Records that the callback logs are not passed to callbacks, which prevents endless loops. Must be
    /// called on the main thread.
    /// </summary>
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

    /// <summary>Runs the callbacks for all queued records. Must be called on the main thread.</summary>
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
