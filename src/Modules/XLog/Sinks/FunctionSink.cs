using Interpreter.Binding;
using Logging;
using Level = Ambrix.XLog.Level;

namespace Modules.ScriptLog;

/// <summary>
/// A sink that calls a script function with the level and the line of each record, on the main thread. The function is not
/// called for records that it logs itself, or after the interpreter has stopped.
/// </summary>
[PyType("xlog.function_sink_mt", AnyThread = true)]
sealed partial class FunctionSink : PySink
{
    readonly CallbackSink sink;

    FunctionSink(CallbackSink sink)
        : base(sink) => this.sink = sink;

    [Py]
    public FunctionSink(PyFunction? logFunction)
        : this(new CallbackSink()) => SetLogFunction(logFunction);

    [Py(Doc = "Sets the function that is called with the level and the line of each record.")]
    public void SetLogFunction(PyFunction? logFunction) =>
        sink.Function = logFunction is null ? null : (level, line) => Call(logFunction, level, line);

    static void Call(PyFunction function, Level level, string line)
    {
        if (function.IsAlive)
            function.TryCall(PyValue.Of(level), line);
    }
}
