namespace Logging;

/// <summary>
/// The process's loggers by name, the one that takes the records without a name, and the settings that all of them
/// share, later ones included.
/// </summary>
public static class LogRegistry
{
    const int DefaultQueueSize = 8192;

    static readonly Lock gate = new();
    static readonly Dictionary<string, Logger> loggers = [];

    // Each stays until the shutdown, since the loggers made with it go on using it.
    static readonly List<WorkerPool> pools = [];
    static volatile Logger? defaultLogger;
    static Timer? flusher;
    static Level level = Level.Info;
    static Level flushLevel = Level.Off;
    static string pattern = "%+";
    static PatternTimeType patternTime = PatternTimeType.Local;

    static LogRegistry() => AppDomain.CurrentDomain.ProcessExit += (_, _) => Shutdown();

    /// <summary>Takes the records that name no logger. While there is none, they are dropped.</summary>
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

    /// <summary>The pool of the asynchronous loggers that bring none of their own.</summary>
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

    /// <summary>The logger of that name, or the default one.</summary>
    public static Logger? Prefer(string name) => Find(name) ?? Default;

    /// <summary>Registers a logger under its name; false when the name is taken, by a logger that then stays.</summary>
    public static bool Register(Logger logger)
    {
        lock (gate)
            return loggers.TryAdd(logger.Name, logger);
    }

    /// <summary>Gives a logger the shared settings and registers it.</summary>
    public static bool Initialize(Logger logger)
    {
        lock (gate)
        {
            logger.Level = level;
            logger.FlushLevel = flushLevel;
            logger.SetPattern(pattern, patternTime);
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
            (pattern, patternTime) = (newPattern, timeType);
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

    /// <summary>Flushes every logger again and again from now on; with no interval, no longer.</summary>
    public static void FlushEvery(TimeSpan interval)
    {
        lock (gate)
        {
            flusher?.Dispose();
            flusher = interval > TimeSpan.Zero ? new Timer(_ => FlushAll(), null, interval, interval) : null;
        }
    }

    /// <summary>Writes everything that waits and forgets the loggers. What one of them logs later is written at once.</summary>
    public static void Shutdown()
    {
        FlushEvery(TimeSpan.Zero);
        WorkerPool[] ended;
        lock (gate)
        {
            ended = [.. pools];
            loggers.Clear();
            pools.Clear();
            defaultLogger = null;
        }
        foreach (WorkerPool pool in ended)
            pool.Dispose();
        FileSink.FlushAll();
        if (Environment.CurrentManagedThreadId == LogCallbacks.MainThreadId)
            LogCallbacks.Deliver();
    }

    static void FlushAll()
    {
        Logger[] all;
        lock (gate)
            all = [.. loggers.Values];
        foreach (Logger logger in all)
            logger.Flush();
    }
}
