namespace Logging;

/// <summary>
/// The loggers of the process by name, the default logger, and the settings that apply to all current and future loggers.
/// </summary>
public static class LogRegistry
{
    const int DefaultQueueSize = 8192;

    static readonly Lock gate = new();
    static readonly Dictionary<string, Logger> loggers = [];

    // Loggers keep using their pool, so each pool lives until Shutdown.
    static readonly List<WorkerPool> pools = [];
    static volatile Logger? defaultLogger;
    static Timer? flushTimer;
    static Level level = Level.Info;
    static Level flushLevel = Level.Off;
    static string pattern = "%+";
    static PatternTimeType patternTimeType = PatternTimeType.Local;

    static LogRegistry() => AppDomain.CurrentDomain.ProcessExit += (_, _) => Shutdown();

    /// <summary>
    /// Gets or sets the logger for records that name no logger. Null drops these records. A new default logger is also
    /// registered under its name.
    /// </summary>
    public static Logger? Default
    {
        get => defaultLogger;
        set
        {
            lock (gate)
            {
                if (value is not null)
                    loggers[value.Name] = value;
                defaultLogger = value;
            }
        }
    }

    public static Level Level
    {
        get => level;
        set
        {
            lock (gate)
            {
                level = value;
                foreach (Logger logger in loggers.Values)
                    logger.Level = value;
            }
        }
    }

    /// <summary>Gets the most recently created pool, which <see cref="CreateAsync"/> uses, or null if there is no pool.</summary>
    public static WorkerPool? Pool
    {
        get
        {
            lock (gate)
                return pools.LastOrDefault();
        }
    }

    public static Logger? Find(string name)
    {
        lock (gate)
            return loggers.GetValueOrDefault(name);
    }

    /// <summary>Returns the logger with the given name, or the default logger if no logger has this name.</summary>
    public static Logger? FindOrDefault(string name) => Find(name) ?? Default;

    /// <summary>Registers a logger under its name. Returns false and keeps the existing logger if the name is taken.</summary>
    public static bool Register(Logger logger)
    {
        lock (gate)
            return loggers.TryAdd(logger.Name, logger);
    }

    /// <summary>Applies the shared settings to a logger and registers it. Returns false if the name is taken.</summary>
    public static bool Initialize(Logger logger)
    {
        lock (gate)
        {
            logger.Level = level;
            logger.FlushLevel = flushLevel;
            logger.SetPattern(pattern, patternTimeType);
            return Register(logger);
        }
    }

    public static WorkerPool InitThreadPool(int queueSize, int threadCount, Action? onThreadStart = null)
    {
        var pool = new WorkerPool(queueSize, threadCount, onThreadStart);
        lock (gate)
            pools.Add(pool);
        return pool;
    }

    public static Logger Create(string name, params IEnumerable<Sink> sinks)
    {
        var logger = new Logger(name, sinks);
        Initialize(logger);
        return logger;
    }

    public static AsyncLogger CreateAsync(string name, AsyncOverflowPolicy overflowPolicy, params IEnumerable<Sink> sinks)
    {
        var logger = new AsyncLogger(name, Pool ?? InitThreadPool(DefaultQueueSize, 1), overflowPolicy, sinks);
        Initialize(logger);
        return logger;
    }

    public static void SetPattern(string newPattern, PatternTimeType timeType = PatternTimeType.Local)
    {
        lock (gate)
        {
            (pattern, patternTimeType) = (newPattern, timeType);
            foreach (Logger logger in loggers.Values)
                logger.SetPattern(newPattern, timeType);
        }
    }

    public static void FlushOn(Level newLevel)
    {
        lock (gate)
        {
            flushLevel = newLevel;
            foreach (Logger logger in loggers.Values)
                logger.FlushLevel = newLevel;
        }
    }

    /// <summary>Flushes all loggers at a fixed interval. <see cref="TimeSpan.Zero"/> stops the flushing.</summary>
    public static void FlushEvery(TimeSpan interval)
    {
        lock (gate)
        {
            flushTimer?.Dispose();
            flushTimer = interval > TimeSpan.Zero ? new Timer(_ => FlushAll(), null, interval, interval) : null;
        }
    }

    /// <summary>
    /// Writes all queued records and removes all loggers. A removed logger can still be used; it then writes without a queue.
    /// </summary>
    public static void Shutdown()
    {
        FlushEvery(TimeSpan.Zero);
        WorkerPool[] closedPools;
        lock (gate)
        {
            closedPools = [.. pools];
            loggers.Clear();
            pools.Clear();
            defaultLogger = null;
        }
        foreach (WorkerPool pool in closedPools)
            pool.Dispose();
        FileSink.FlushAll();
        if (Environment.CurrentManagedThreadId == LogCallbacks.MainThreadId)
            LogCallbacks.Deliver();
    }

    static void FlushAll()
    {
        Logger[] allLoggers;
        lock (gate)
            allLoggers = [.. loggers.Values];
        foreach (Logger logger in allLoggers)
            logger.Flush();
    }
}
