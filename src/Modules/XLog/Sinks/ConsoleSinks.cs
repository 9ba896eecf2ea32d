using Interpreter.Binding;
using Logging;

namespace Modules.ScriptLog;

[PyType("xlog.stdout_sink_mt", AnyThread = true)]
sealed partial class OutputSink : PySink
{
    [Py]
    public OutputSink()
        : base(new ConsoleSink()) { }
}

[PyType("xlog.stderr_sink_mt", AnyThread = true)]
sealed partial class ErrorSink : PySink
{
    [Py]
    public ErrorSink()
        : base(new ConsoleSink(toError: true)) { }
}

[PyType("xlog.stdout_color_sink_mt", AnyThread = true)]
sealed partial class ColoredOutputSink : PySink
{
    [Py]
    public ColoredOutputSink()
        : base(new ConsoleSink(colored: true)) { }
}

[PyType("xlog.stderr_color_sink_mt", AnyThread = true)]
sealed partial class ColoredErrorSink : PySink
{
    [Py]
    public ColoredErrorSink()
        : base(new ConsoleSink(toError: true, colored: true)) { }
}
