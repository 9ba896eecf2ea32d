namespace Logging;

/// <summary>Brings the records of callback sinks to the main thread, which collects them once a frame.</summary>
public static class LogCallbacks
{
    static readonly RecordQueue queue = new(capacity: 102400);
    static bool isDelivering;

    /// <summary>The managed id of the main thread: that of the process's first thread, unless a host sets another.</summary>
    public static int MainThreadId { get; set; } = 1;

    /// <summary>Somebody hears of records on the main thread. What is logged there meanwhile is an echo.</summary>
    internal static bool IsTelling { get; private set; }

    /// <summary>Tells somebody of records, who may log something in turn. For the main thread.</summary>
    public static void Tell<T>(T records, Action<T> hear)
    {
        bool isFirst = !IsTelling;
        IsTelling = true;
        try
        {
            hear(records);
        }
        finally
        {
            IsTelling = !isFirst;
        }
    }

    /// <summary>Calls the waiting callbacks. For the main thread.</summary>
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

    internal static void Send(IRecordTarget sink, in LogRecord line)
    {
        if (Environment.CurrentManagedThreadId != MainThreadId)
        {
            queue.Add(sink, line, AsyncOverflowPolicy.OverrunOldest);
            return;
        }
        Deliver();
        sink.Receive(line);
    }
}
