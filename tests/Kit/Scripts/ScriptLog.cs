using Ambrix;
using Logging;

namespace Tests.Scripts;

/// <summary>What the thread of the interpreter writes to the client's log while this lives, a text for each record.</summary>
public sealed class ScriptLog : IDisposable
{
    public ScriptLog(string pattern = "%v")
    {
        LogCallbacks.MainThreadId = Environment.CurrentManagedThreadId;
        XLog.Create("test", null, (_, text) => Texts.Add(text));
        XLog.SetDefaultLogger("test");
        XLog.SetPattern(pattern);
    }

    public List<string> Texts { get; } = [];

    public void Dispose() => XLog.Shutdown();
}
