using System.Diagnostics;
using Interpreter.Binding;

namespace Interpreter.Runtime;

/// <summary>
/// The threads that scripts have started. The interpreter's stop waits for each that is no daemon, for ever if need be, so a
/// script that forgot one would keep the client from quitting.
/// </summary>
static class ScriptThreads
{
    /// <summary>Their workers wait for tasks, until the function of this name in the module tells them to end.</summary>
    static readonly string[] pools = ["concurrent.futures.thread", "concurrent.futures.process"];
    const string EndPool = "_python_exit";

    static readonly TimeSpan patience = TimeSpan.FromSeconds(2);

    /// <summary>Waits a moment for them to end; the names of those that did not.</summary>
    public static string[] End()
    {
        if (!VAzaviz.CheckModule("threading"))
            return [];
        using var threading = PyObject.Import("threading");
        using PyObject main = threading.CallMethod<PyObject>("main_thread");
        EndPools(threading);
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

    /// <summary>
    /// Runs what scripts have registered with "atexit", as the interpreter does when it stops. It would also wait for the pools,
    /// up to Python 3.8.
    /// </summary>
    public static void RunExitHandlers()
    {
        using var handlers = PyObject.Import("atexit");
        foreach (string pool in pools.Where(VAzaviz.CheckModule))
        {
            using var module = PyObject.Import(pool);
            using PyObject end = module.Get(EndPool);
            handlers.CallMethod("unregister", end);
        }
        try
        {
            handlers.CallMethod("_run_exitfuncs");
        }
        catch (PyError fault)
        {
            fault.Show();
        }
    }

    /// <summary>The function also waits for the workers, so it has a thread of its own, which counts like theirs.</summary>
    static void EndPools(PyObject threading)
    {
        foreach (string pool in pools.Where(VAzaviz.CheckModule))
        {
            using var module = PyObject.Import(pool);
            using PyObject end = module.Get(EndPool);
            using PyObject thread = threading.CallMethod<PyObject>("Thread", PyValue.None, end, pool);
            thread.Set("daemon", false);
            thread.CallMethod("start");
        }
    }
}
