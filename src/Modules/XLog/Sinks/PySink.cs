using Interpreter.Binding;
using Logging;
using Level = Ambrix.XLog.Level;

namespace Modules.ScriptLog;

/// <summary>
/// The base class for the script objects of sinks, and the type of sinks that scripts did not create. In scripts each type has
/// two names, one ending in "_mt" and one in "_st". Both mean the same type, because all sinks are thread-safe.
/// </summary>
[PyType("xlog.sink", AnyThread = true)]
partial class PySink
{
    internal Sink Target { get; }

    internal PySink(Sink target)
    {
        Target = target;
        WrapperCache.Add(target, this);
    }

    [Py]
    public Level Level => Target.Level;

    [Py(Doc = "Waits until all records are written.")]
    public void Flush() => Target.Flush();

    [Py(Doc = "Sets the lowest level that this sink writes.")]
    public void SetLevel(Level level) => Target.Level = level;

    [Py(Doc = "Sets the pattern of the lines.")]
    public void SetPattern(string pattern) => Target.SetPattern(pattern);

    [Py(Doc = "Returns whether this sink writes records of a level.")]
    public bool ShouldLog(Level level) => Target.ShouldLog(level);
}
