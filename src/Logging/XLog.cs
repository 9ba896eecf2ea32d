using System.Globalization;
using Logging;

namespace Ambrix;

/// <summary>
/// The game's way to write log records and to say where they go. A call names its file, line and function by itself; a
/// message in the form $"..." costs next to nothing while its level is off.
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

    /// <summary>What a full queue costs: the writer waits, or the oldest record is lost.</summary>
    public enum AsyncOverflowPolicy
    {
        Block,
        OverrunOldest,
    }

    /// <summary>Receives the level and the formatted line of each record, on the main thread.</summary>
    public delegate void LogFuncT(Level level, string msg);

    /// <summary>Holds the log files whose names <see cref="GetDefaultLoggerFilePath"/> makes.</summary>
    public static string Folder { get; set; } = ".";

    public static string GetDefaultLoggerFilePath(string name) =>
        $"{Folder}/{name}_log_{DateTime.Now.ToString("yyyy_MM_dd_HH_mm_ss_ffff", CultureInfo.InvariantCulture)}.log";

    public static void InitThreadPool(int queueSize, int threadCount) => LogRegistry.InitThreadPool(queueSize, threadCount);

    /// <summary>
    /// Makes a logger that writes on the caller's thread, to a file and a function where they are given. A logger that
    /// already has the name stays.
    /// </summary>
    public static void Create(string loggerName, string? fileName, LogFuncT? function) =>
        LogRegistry.Create(loggerName, Sinks(fileName, function));

    /// <summary>The same with a worker that writes.</summary>
    public static void CreateAsync(string loggerName, string? fileName, LogFuncT? function, AsyncOverflowPolicy policy) =>
        LogRegistry.CreateAsync(loggerName, policy, Sinks(fileName, function));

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

    /// <summary>Sets the form of the lines, see <see cref="PatternFormatter"/>.</summary>
    public static void SetPattern(string pattern) => LogRegistry.SetPattern(pattern);

    public static void SetPattern(string loggerName, string pattern) => LogRegistry.Find(loggerName)?.SetPattern(pattern);

    public static void FlushEvery(uint seconds) => LogRegistry.FlushEvery(TimeSpan.FromSeconds(seconds));

    public static void FlushOn(Level level) => LogRegistry.FlushOn(level);

    public static void FlushOn(string loggerName, Level level)
    {
        if (LogRegistry.Find(loggerName) is { } logger)
            logger.FlushLevel = level;
    }

    /// <summary>Returns once every record so far is in the default logger's file.</summary>
    public static void Flush() => LogRegistry.Default?.Flush();

    /// <summary>Writes what still waits and forgets all loggers.</summary>
    public static void Shutdown() => LogRegistry.Shutdown();

    public static bool ShouldLog(Level level) => LogRegistry.Default is { } logger && logger.ShouldLog(level);

    static List<Sink> Sinks(string? fileName, LogFuncT? function)
    {
        var sinks = new List<Sink>();
        if (fileName is not null)
        {
            try
            {
                sinks.Add(new FileSink(fileName));
            }
            catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
            {
                LogFaults.Report("going on without a log file", fault);
            }
        }
        if (function is not null)
            sinks.Add(new CallbackSink((level, line) => function(level, line)));
        return sinks;
    }
}
