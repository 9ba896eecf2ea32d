using System.Globalization;
using Engine;

namespace QSDK;

public enum LogLevel
{
    Debug,
    Info,
    Warning,
    Error,
    None,
}

public delegate void GlogOutpoutDelegate(object msg);

/// <summary>Writes the log of the services. By default, all lines except debug lines are written.</summary>
public static class GLog
{
    const string prefix = "[QSDK]:";

    public static LogLevel Level = LogLevel.Info;

    /// <summary>
    /// Called with each line or exception before it is written to the log, except for lines from the "Format" methods.
    /// </summary>
    public static GlogOutpoutDelegate? OutputDelegate;

    public static void LogDebug(object? message, string? extraTag = null) =>
        Write(LogLevel.Debug, AddTag(message, extraTag), Debug.Log);

    /// <summary>Writes a debug line. The function is only called if debug lines are enabled.</summary>
    public static void LogDebug(Func<string> action)
    {
        if (Level <= LogLevel.Debug)
            LogDebug(action());
    }

    public static void LogInfo(object? message, string? extraTag = null) =>
        Write(LogLevel.Info, AddTag(message, extraTag), Debug.Log);

    public static void LogWarning(object? message) => Write(LogLevel.Warning, AddTag(message, null), Debug.LogWarning);

    public static void LogError(object? message, string? extraTag = null) =>
        Write(LogLevel.Error, AddTag(message, extraTag), Debug.LogError);

    public static void LogException(Exception exception)
    {
        if (Level > LogLevel.Error)
            return;
        OutputDelegate?.Invoke(exception);
        Debug.LogException(exception);
    }

    public static void LogDebugFormat(string format, params object?[] args) =>
        WriteFormat(LogLevel.Debug, format, args, Debug.Log);

    public static void LogInfoFormat(string format, params object?[] args) => WriteFormat(LogLevel.Info, format, args, Debug.Log);

    public static void LogWarningFormat(string format, params object?[] args) =>
        WriteFormat(LogLevel.Warning, format, args, Debug.LogWarning);

    public static void LogErrorFormat(string format, params object?[] args) =>
        WriteFormat(LogLevel.Error, format, args, Debug.LogError);

    static string AddTag(object? message, string? tag) => prefix + (string.IsNullOrEmpty(tag) ? "" : $"{{{tag}}}") + message;

    static void Write(LogLevel level, string text, Action<object?, Engine.Object?> log)
    {
        if (Level > level)
            return;
        OutputDelegate?.Invoke(text);
        log(text, null);
    }

    static void WriteFormat(LogLevel level, string format, object?[] args, Action<object?, Engine.Object?> log)
    {
        if (Level <= level)
            log(prefix + string.Format(CultureInfo.InvariantCulture, format, args), null);
    }
}
