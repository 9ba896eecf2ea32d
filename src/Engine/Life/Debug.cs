using System.Globalization;
using Engine.Events;
using Logging;

namespace Engine;

/// <summary>
/// The console log of the engine. Records are written to standard error and passed to listeners, which can copy them to a file.
/// The game's own log is separate.
/// </summary>
[ScriptApi]
public static class Debug
{
    static readonly Lock consoleLock = new();

    [ThreadStatic]
    static bool isNotifying;

    /// <summary>
    /// Raised on the main thread for every record. Records of other threads are reported in the next frame. Records that a
    /// listener writes are only shown on the console.
    /// </summary>
    public static event Action<LogRecord>? Logged;

    /// <summary>
    /// Raised immediately for every record, on the thread that wrote the record. Records that a listener writes are only shown
    /// on the console.
    /// </summary>
    [NoVAzaviz]
    public static event Action<LogRecord>? Written;

    public static void Log(object? message, Object? context = null) => Write(LogKind.Log, message, context);

    public static void LogWarning(object? message, Object? context = null) => Write(LogKind.Warning, message, context);

    public static void LogError(object? message, Object? context = null) => Write(LogKind.Error, message, context);

    [NoVAzaviz]
    public static void LogException(Exception exception, Object? context = null) => Write(LogKind.Exception, exception, context);

    static void Write(LogKind kind, object? message, Object? context)
    {
        var record = new LogRecord(kind, Convert.ToString(message, CultureInfo.InvariantCulture) ?? "", context);
        lock (consoleLock)
            Console.Error.WriteLine(Printable.Message(record.ToString()));
        if (isNotifying)
            return;
        Notify(Written, record);
        if (MainThread.IsCurrent)
            Notify(Logged, record);
        else if (Logged is not null)
            NotifyLater(record);
    }

    static void NotifyLater(LogRecord record) => MainThread.Post(() => Notify(Logged, record));

    static void Notify(Action<LogRecord>? listeners, LogRecord record)
    {
        isNotifying = true;
        Listeners.Call(listeners, record);
        isNotifying = false;
    }
}

[ScriptApi]
public enum LogKind
{
    Log,
    Warning,
    Error,
    Exception,
}

/// <summary>An entry of the console log, with the object that it refers to, if any.</summary>
[ScriptApi]
public readonly record struct LogRecord(LogKind kind, string message, Object? context)
{
    public override string ToString() =>
        (kind == LogKind.Log ? "" : $"{kind}: ") + (context is null ? message : $"{context}: {message}");
}
