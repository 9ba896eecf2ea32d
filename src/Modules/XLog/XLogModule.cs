using Interpreter.Binding;
using Logging;
using Modules.ScriptLog;
using Level = Ambrix.XLog.Level;
using OverflowPolicy = Ambrix.XLog.AsyncOverflowPolicy;

[assembly: PyConverter(typeof(LevelConverter))]
[assembly: PyConverter(typeof(OverflowPolicyConverter))]
[assembly: PyConverter(typeof(TimeTypeConverter))]
[assembly: PyConverter(typeof(LoggerConverter))]
[assembly: PyConverter(typeof(SinkConverter))]
[assembly: PyConverter(typeof(WorkerPoolConverter))]

namespace Modules.ScriptLog;

/// <summary>
/// The module "xlog": the log library for scripts. Each record contains the file, line and function of the script that wrote it.
/// </summary>
/// <remarks>The namespace has another name than the folder, because C# code writes its log with a class named XLog.</remarks>
[PyModule(
    "xlog",
    Naming = PyNaming.SnakeCase,
    AnyThread = true,
    Doc = "The log: xlog.info(\"text\"), and loggers and sinks that scripts create."
)]
public static partial class XLogModule
{
    [Py("stdout_sink_st")]
    public static readonly Type UnlockedOutputSink = typeof(OutputSink);

    [Py("stderr_sink_st")]
    public static readonly Type UnlockedErrorSink = typeof(ErrorSink);

    [Py("stdout_color_sink_st")]
    public static readonly Type UnlockedColoredOutputSink = typeof(ColoredOutputSink);

    [Py("stderr_color_sink_st")]
    public static readonly Type UnlockedColoredErrorSink = typeof(ColoredErrorSink);

    [Py("basic_file_sink_st")]
    public static readonly Type UnlockedFileSink = typeof(BasicFileSink);

    [Py("rotating_file_sink_st")]
    public static readonly Type UnlockedRotatingSink = typeof(RotatingSink);

    [Py("hourly_file_sink_st")]
    public static readonly Type UnlockedHourlySink = typeof(HourlySink);

    [Py("function_sink_st")]
    public static readonly Type UnlockedFunctionSink = typeof(FunctionSink);

    [Py(Doc = "Return an existing logger or nullptr if a logger with such name doesn't exist.")]
    public static Logger? Get(string name) => LogRegistry.Find(name);

    [Py(Doc = "Return an existing logger or default logger if a logger with such name doesn't exist.")]
    public static Logger? Prefer(string name) => LogRegistry.FindOrDefault(name);

    [Py(Doc = "Returns the default logger, which the functions of this module use.")]
    public static Logger? DefaultLogger() => LogRegistry.Default;

    [Py(Doc = "Sets the default logger, which the functions of this module use.")]
    public static void SetDefaultLogger(Logger? logger) => LogRegistry.Default = logger;

    [Py(Doc = "Registers a logger by its name.")]
    public static void RegisterLogger(Logger logger)
    {
        if (!LogRegistry.Register(logger))
            throw PyError.RuntimeError($"logger with name '{logger.Name}' already exists");
    }

    [Py(Doc = "Applies the shared level and pattern to a logger and registers it by its name.")]
    public static void InitializeLogger(Logger logger) => LogRegistry.Initialize(logger);

    [Py(Doc = "Returns the lowest level that is written.")]
    public static Level GetLevel() => LogRegistry.Level;

    [Py(Doc = "Sets the lowest level that all loggers write.")]
    public static void SetLevel(Level level) => LogRegistry.Level = level;

    [Py(Doc = "Returns whether records of a level are written.")]
    public static bool ShouldLog(Level level) => Ambrix.XLog.ShouldLog(level);

    [Py(Doc = "Sets the pattern of the lines of all loggers.")]
    public static void SetPattern(string pattern, PatternTimeType timeType = PatternTimeType.Local) =>
        LogRegistry.SetPattern(pattern, timeType);

    [Py(Doc = "Sets the lowest level whose records all loggers flush immediately.")]
    public static void FlushOn(Level level) => LogRegistry.FlushOn(level);

    /// <param name="interval">The interval in seconds, or a <c>timedelta</c>.</param>
    [Py(Doc = "Flushes all loggers at an interval.")]
    public static void FlushEvery(PyObject interval)
    {
        using (interval)
        {
            bool isTimeSpan = interval.TryGet("total_seconds", out var method);
            method?.Dispose();
            double seconds = isTimeSpan ? interval.CallMethod<double>("total_seconds") : interval.As<double>();
            LogRegistry.FlushEvery(TimeSpan.FromSeconds(seconds));
        }
    }

    [Py(Doc = "Sets the number of threads that write records, and the maximum number of queued records.")]
    public static void InitThreadPool(int qSize, int threadCount) => LogRegistry.InitThreadPool(qSize, threadCount);

    /// <param name="onThreadStart">
    /// Called once for each worker thread, but on the main thread, because a worker must not wait for the interpreter.
    /// </param>
    [Py]
    public static void InitThreadPool(int qSize, int threadCount, PyFunction onThreadStart) =>
        LogRegistry.InitThreadPool(qSize, threadCount, () => Engine.MainThread.Post(() => NotifyThreadStart(onThreadStart)));

    /// <summary>Calls the function, unless the interpreter has stopped before the main thread could run the call.</summary>
    static void NotifyThreadStart(PyFunction onThreadStart)
    {
        if (onThreadStart.IsAlive)
            onThreadStart.TryCall();
    }

    [Py(Doc = "Returns the threads that write the records of asynchronous loggers.")]
    public static WorkerPool? GlobalThreadPool() => LogRegistry.Pool;

    [Py(Doc = "Writes all queued records and removes all loggers.")]
    public static void Shutdown() => LogRegistry.Shutdown();

    [Py(Doc = "Creates a logger that writes on the calling thread.")]
    public static Logger Create(string name, Sink singleSink) => LogRegistry.Create(name, singleSink);

    [Py]
    public static Logger Create(string name, List<Sink> sinks) => LogRegistry.Create(name, sinks);

    [Py(Doc = "Creates a logger whose records are written by other threads.")]
    public static Logger CreateAsync(string name, Sink singleSink, OverflowPolicy overflowPolicy = OverflowPolicy.Block) =>
        LogRegistry.CreateAsync(name, overflowPolicy, singleSink);

    [Py]
    public static Logger CreateAsync(string name, List<Sink> sinks, OverflowPolicy overflowPolicy = OverflowPolicy.Block) =>
        LogRegistry.CreateAsync(name, overflowPolicy, sinks);

    /// <summary>
    /// Creates an asynchronous logger that never waits for space in its queue. If the queue is full, the oldest record is lost.
    /// </summary>
    [Py(Doc = "Creates a logger whose records are written by other threads. If the queue is full, the oldest record is lost.")]
    public static Logger CreateAsyncNb(string name, Sink singleSink) =>
        LogRegistry.CreateAsync(name, OverflowPolicy.OverrunOldest, singleSink);

    [Py]
    public static Logger CreateAsyncNb(string name, List<Sink> sinks) =>
        LogRegistry.CreateAsync(name, OverflowPolicy.OverrunOldest, sinks);

    /// <summary>Redirects the selected outputs of scripts to a logger. By default, none is selected.</summary>
    [Py(Doc = "Writes the text that scripts print to a logger.")]
    public static void Hook(
        Logger logger,
        bool stdout = false,
        Level stdoutLevel = Level.Debug,
        bool stderr = false,
        Level stderrLevel = Level.Err
    )
    {
        using var sys = PyObject.Import("sys");
        if (stdout)
            sys.Set("stdout", PyValue.Of(new StdHook(logger, stdoutLevel)));
        if (stderr)
            sys.Set("stderr", PyValue.Of(new StdHook(logger, stderrLevel)));
    }
}
