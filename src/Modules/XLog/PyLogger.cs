using Interpreter.Binding;
using Logging;
using Level = Ambrix.XLog.Level;

namespace Modules.ScriptLog;

/// <summary>The script object for a logger.</summary>
[PyType("xlog.logger", AnyThread = true)]
partial class PyLogger
{
    internal Logger Target { get; }

    internal PyLogger(Logger target)
    {
        Target = target;
        WrapperCache.Add(target, this);
    }

    [Py]
    public PyLogger(string name, Sink singleSink)
        : this(new Logger(name, singleSink)) { }

    [Py]
    public PyLogger(string name, List<Sink> sinks)
        : this(new Logger(name, sinks)) { }

    [Py]
    public string Name => Target.Name;

    [Py]
    public Level Level => Target.Level;

    [Py]
    public List<Sink> Sinks => [.. Target.Sinks];

    [Py(Doc = "Returns whether records of a level are written.")]
    public bool ShouldLog(Level level) => Target.ShouldLog(level);

    [Py(Doc = "Sets the lowest level that is written.")]
    public void SetLevel(Level level) => Target.Level = level;

    [Py(Doc = "Sets the pattern of the lines.")]
    public void SetPattern(string pattern, PatternTimeType timeType = PatternTimeType.Local) =>
        Target.SetPattern(pattern, timeType);

    [Py(Doc = "Sets the lowest level whose records are flushed immediately.")]
    public void FlushOn(Level level) => Target.FlushLevel = level;

    [Py(Doc = "Waits until all records are written.")]
    public void Flush() => Target.Flush();

    [Py(Doc = "Adds a sink.")]
    public void AddSink(Sink sink) => Target.Sinks = Target.Sinks.Add(sink);

    [Py(Doc = "Removes a sink.")]
    public void DelSink(Sink sink) => Target.Sinks = Target.Sinks.Remove(sink);
}
