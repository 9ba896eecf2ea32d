using Interpreter.Binding;
using Logging;

namespace Modules.ScriptLog;

/// <summary>The script object for a pool of threads that write the records of asynchronous loggers.</summary>
[PyType("xlog.thread_pool", AnyThread = true)]
sealed partial class PyThreadPool
{
    internal WorkerPool Target { get; }

    internal PyThreadPool(WorkerPool target)
    {
        Target = target;
        WrapperCache.Add(target, this);
    }

    [Py]
    public PyThreadPool(int qMaxItems, int threadsN)
        : this(new WorkerPool(qMaxItems, threadsN)) { }
}
