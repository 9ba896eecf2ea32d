using Interpreter.Binding;
using Logging;
using OverflowPolicy = Ambrix.XLog.AsyncOverflowPolicy;

namespace Modules.ScriptLog;

/// <summary>The script object for a logger whose records are written by a thread pool.</summary>
[PyType("xlog.async_logger", AnyThread = true)]
sealed partial class PyAsyncLogger : PyLogger
{
    internal PyAsyncLogger(AsyncLogger target)
        : base(target) { }

    [Py]
    public PyAsyncLogger(string loggerName, Sink singleSink, WorkerPool tp, OverflowPolicy overflowPolicy = OverflowPolicy.Block)
        : this(new AsyncLogger(loggerName, tp, overflowPolicy, singleSink)) { }

    [Py]
    public PyAsyncLogger(string loggerName, List<Sink> sinks, WorkerPool tp, OverflowPolicy overflowPolicy = OverflowPolicy.Block)
        : this(new AsyncLogger(loggerName, tp, overflowPolicy, sinks)) { }
}
