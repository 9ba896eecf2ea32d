using Ambrix;
using Logging;

namespace Tests.Scripts;

/// <summary>
/// Collects the messages that the interpreter's thread writes to the client's log until the instance is disposed.
/// </summary>
public sealed class ScriptLog : IDisposable
{
    public ScriptLog(string pattern = "%v")
    {
        LogCallbacks.MainThreadId = Environment.CurrentManagedThreadId;
        XLog.Create("test", null, (_, text) => Messages.Add(text));
        XLog.SetDefaultLogger("test");
        XLog.SetPattern(pattern);
    }

    public List<string> Messages { get; } = [];

    public void Dispose() => XLog.Shutdown();
}
