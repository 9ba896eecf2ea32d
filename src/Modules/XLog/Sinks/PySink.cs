using Interpreter.Binding;
using Logging;
using Level = Ambrix.XLog.Level;

namespace Modules.ScriptLog;

/// <summary>
/// The base of all sinks, and the type of those that scripts did not make. Scripts know each kind by two names, one ending in
/// "_mt" and one in "_st"; they are the same type, since every sink serves all threads.
/// </summary>
[PyType("xlog.sink", AnyThread = true)]
partial class PySink
{
    internal Sink Target { get; }

    internal PySink(Sink target)
    {
        Target = target;
        Wrapped.Add(target, this);
    }

    [Py]
    public Level Level => Target.Level;

    [Py(Doc = "Waits until all is written.")]
    public void Flush() => Target.Flush();

    [Py(Doc = "Sets the least level that is written here.")]
    public void SetLevel(Level level) => Target.Level = level;

    [Py(Doc = "Sets the form of the lines.")]
    public void SetPattern(string pattern) => Target.SetPattern(pattern);

    [Py(Doc = "Whether records of a level are written here.")]
    public bool ShouldLog(Level level) => Target.ShouldLog(level);
}
