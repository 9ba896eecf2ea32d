using System.Globalization;
using Logging;

namespace Ambrix;

/// <summary>
/// Writes records to the game's log and configures it. The compiler adds the file, line and function of the call. An interpolated
/// message is only evaluated if its level is enabled.
/// </summary>
public static partial class XLog
{
    public enum Level
    {
        Trace,
        Debug,
        Info,
        Warn,
        Err,
        Critical,
        Off,
    }

    /// <summary>Specifies whether a full queue blocks the caller or drops its oldest record.</summary>
    public enum AsyncOverflowPolicy
    {
        Block,
        OverrunOldest,
    }

    /// <summary>Receives the level and the formatted line of each record on the main thread.</summary>
    public delegate void LogFuncT(Level level, string msg);

    /// <summary>Gets or sets the directory of the paths that <see cref="GetDefaultLoggerFilePath"/> returns.</summary>
    public static string Folder { get; set; } = ".";

    public static string GetDefaultLoggerFilePath(string name) =>
        $"{Folder}/{name}_log_{DateTime.Now.ToString("yyyy_MM_dd_HH_mm_ss_ffff", CultureInfo.InvariantCulture)}.log";

    public static void InitThreadPool(int queueSize, int threadCount) => LogRegistry.InitThreadPool(queueSize, threadCount);

    /// <summary>
    /// Creates a logger that writes on the calling thread. The file and the function are optional. An existing logger with the
    /// same name is kept.
    /// </summary>
    public static void Create(string loggerName, string? fileName, LogFuncT? function) =>
        LogRegistry.Create(loggerName, CreateSinks(fileName, function));

    /// <summary>
    /// Creates a logger that writes on a worker thread. The file and the function are optional. An existing logger with the same
    /// name is kept.
    /// </summary>
    public static void CreateAsync(string loggerName, string? fileName, LogFuncT? function, AsyncOverflowPolicy policy) =>
        LogRegistry.CreateAsync(loggerName, policy, CreateSinks(fileName, function));

    public static void SetDefaultLogger(string loggerName)
    {
        if (LogRegistry.Find(loggerName) is { } logger)
            LogRegistry.Default = logger;
    }

    public static void SetLevel(Level level) => LogRegistry.Level = level;

    public static void SetLevel(string loggerName, Level level)
    {
        if (LogRegistry.Find(loggerName) is { } logger)
            logger.Level = level;
    }

    /// <summary>Sets the line format of all loggers. <see cref="PatternFormatter"/> describes the syntax.</summary>
    public static void SetPattern(string pattern) => LogRegistry.SetPattern(pattern);

    public static void SetPattern(string loggerName, string pattern) => LogRegistry.Find(loggerName)?.SetPattern(pattern);

    public static void FlushEvery(uint seconds) => LogRegistry.FlushEvery(TimeSpan.FromSeconds(seconds));

    public static void FlushOn(Level level) => LogRegistry.FlushOn(level);

    public static void FlushOn(string loggerName, Level level)
    {
        if (LogRegistry.Find(loggerName) is { } logger)
            logger.FlushLevel = level;
    }

    /// <summary>Waits until all records of the default logger are written, but at most five seconds.</summary>
    public static void Flush() => LogRegistry.Default?.Flush();

    /// <summary>Writes all queued records and removes all loggers.</summary>
    public static void Shutdown() => LogRegistry.Shutdown();

    public static bool ShouldLog(Level level) => LogRegistry.Default is { } logger && logger.ShouldLog(level);

    static List<Sink> CreateSinks(string? fileName, LogFuncT? function)
    {
        var sinks = new List<Sink>();
        if (fileName is not null)
        {
            try
            {
                sinks.Add(new FileSink(fileName));
            }
            catch (Exception exception) when (exception is IOException or UnauthorizedAccessException)
            {
                LogErrors.Report("cannot open the log file", exception);
            }
        }
        if (function is not null)
            sinks.Add(new CallbackSink((level, line) => function(level, line)));
        return sinks;
    }
}
