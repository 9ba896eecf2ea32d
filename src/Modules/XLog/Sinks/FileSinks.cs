using Interpreter.Binding;
using Logging;

namespace Modules.ScriptLog;

[PyType("xlog.basic_file_sink_mt", AnyThread = true)]
sealed partial class BasicFileSink : PySink
{
    [Py]
    public BasicFileSink(string filename, bool truncate = false)
        : base(new FileSink(filename, truncate)) { }
}

[PyType("xlog.rotating_file_sink_mt", AnyThread = true)]
sealed partial class RotatingSink : PySink
{
    [Py]
    public RotatingSink(string baseFilename, long maxSize, int maxFiles, bool rotateOnOpen = false)
        : base(new RotatingFileSink(baseFilename, maxSize, maxFiles, rotateOnOpen)) { }
}

[PyType("xlog.hourly_file_sink_mt", AnyThread = true)]
sealed partial class HourlySink : PySink
{
    [Py]
    public HourlySink(string baseFilename, bool truncate = false, ushort maxFiles = 0)
        : base(new HourlyFileSink(baseFilename, truncate, maxFiles)) { }
}
