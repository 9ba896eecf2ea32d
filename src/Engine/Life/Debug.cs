namespace Engine;

/// <summary>
/// The engine's own console log: to standard error and to the sinks that are added. It never feeds the client's log
/// library, which in turn may write here.
/// </summary>
public static class Debug
{
    static readonly Lock writing = new();

    /// <summary>Receives every record: on whatever thread wrote it.</summary>
    public static event Action<LogRecord>? Logged;

    public static void Log(object? message, Object? context = null) => Write(LogKind.Log, message, context);

    public static void LogWarning(object? message, Object? context = null) => Write(LogKind.Warning, message, context);

    public static void LogError(object? message, Object? context = null) => Write(LogKind.Error, message, context);

    public static void LogException(Exception exception, Object? context = null) => Write(LogKind.Exception, exception, context);

    static void Write(LogKind kind, object? message, Object? context)
    {
        string text = Convert.ToString(message, System.Globalization.CultureInfo.InvariantCulture) ?? "null";
        lock (writing)
            Console.Error.WriteLine(context is null ? $"[{kind}] {text}" : $"[{kind}] {context}: {text}");
        Logged?.Invoke(new(kind, text, context));
    }
}

public enum LogKind
{
    Log,
    Warning,
    Error,
    Exception,
}

/// <summary>One line of the console log, with the object it is about where one was given.</summary>
public readonly record struct LogRecord(LogKind kind, string message, Object? context);
