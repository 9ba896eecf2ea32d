using System.Diagnostics;
using Interpreter.Binding;

namespace Interpreter.Runtime;

/// <summary>
/// The threads that scripts have started. The interpreter's stop waits for each that is no daemon, for ever if need be, so a
/// script that forgot one would keep the client from quitting.
/// </summary>
static class ScriptThreads
{
    static readonly TimeSpan patience = TimeSpan.FromSeconds(2);

    /// <summary>Waits a moment for them to end; the names of those that did not.</summary>
    public static string[] End()
    {
        if (!VAzaviz.CheckModule("threading"))
            return [];
        using PyObject threading = PyObject.Import("threading");
        using PyObject main = threading.CallMethod<PyObject>("main_thread");
        long start = Stopwatch.GetTimestamp();
        var left = new List<string>();
        foreach (PyObject thread in threading.CallMethod<PyObject[]>("enumerate"))
        {
            using (thread)
            {
                using PyObject daemon = thread.Get("daemon");
                if (thread.Ref == main.Ref || daemon.As<bool>())
                    continue;
                double seconds = Math.Max(0, (patience - Stopwatch.GetElapsedTime(start)).TotalSeconds);
                thread.CallMethod("join", seconds);
                using PyObject name = thread.Get("name");
                if (thread.CallMethod<bool>("is_alive"))
                    left.Add(name.As<string>());
            }
        }
        return [.. left];
    }
}
