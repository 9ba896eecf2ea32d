using System.Diagnostics;
using Interpreter.Binding;

namespace Interpreter.Runtime;

/// <summary>
/// The threads that scripts have started. The interpreter waits for all threads that are not daemons before it stops, so a
/// forgotten thread would prevent the client from quitting.
/// </summary>
static class ScriptThreads
{
    /// <summary>
    /// Modules with thread pools. Their workers wait for tasks until the module's function <see cref="PoolExitFunction"/> stops
    /// them.
    /// </summary>
    static readonly string[] poolModules = ["concurrent.futures.thread", "concurrent.futures.process"];
    const string PoolExitFunction = "_python_exit";

    static readonly TimeSpan exitTimeout = TimeSpan.FromSeconds(2);

    /// <summary>
    /// Waits up to two seconds for all script threads to end, except daemon threads. Returns the names of the threads that are
    /// still running.
    /// </summary>
    public static string[] WaitForExit()
    {
        if (!VAzaviz.CheckModule("threading"))
            return [];
        using var threading = PyObject.Import("threading");
        using PyObject mainThread = threading.CallMethod<PyObject>("main_thread");
        StopPools(threading);
        long start = Stopwatch.GetTimestamp();
        var remaining = new List<string>();
        foreach (PyObject thread in threading.CallMethod<PyObject[]>("enumerate"))
        {
            using (thread)
            {
                using PyObject daemon = thread.Get("daemon");
                if (thread.Ref == mainThread.Ref || daemon.As<bool>())
                    continue;
                double seconds = Math.Max(0, (exitTimeout - Stopwatch.GetElapsedTime(start)).TotalSeconds);
                thread.CallMethod("join", seconds);
                using PyObject name = thread.Get("name");
                if (thread.CallMethod<bool>("is_alive"))
                    remaining.Add(name.As<string>());
            }
        }
        return [.. remaining];
    }

    /// <summary>
    /// Runs the functions that scripts have registered with "atexit". The handlers of the thread pools are removed first, because
    /// until Python 3.8 they would wait for the workers.
    /// </summary>
    public static void RunExitHandlers()
    {
        using var handlers = PyObject.Import("atexit");
        foreach (string pool in poolModules.Where(VAzaviz.CheckModule))
        {
            using var module = PyObject.Import(pool);
            using PyObject exitFunction = module.Get(PoolExitFunction);
            handlers.CallMethod("unregister", exitFunction);
        }
        try
        {
            handlers.CallMethod("_run_exitfuncs");
        }
        catch (PyError error)
        {
            error.Show();
        }
    }

    /// <summary>
    /// Stops the thread pools. The exit function of a pool waits for its workers, so it runs on a separate script thread.
    /// <see cref="WaitForExit"/> also waits for that thread.
    /// </summary>
    static void StopPools(PyObject threading)
    {
        foreach (string pool in poolModules.Where(VAzaviz.CheckModule))
        {
            using var module = PyObject.Import(pool);
            using PyObject exitFunction = module.Get(PoolExitFunction);
            using PyObject thread = threading.CallMethod<PyObject>("Thread", PyValue.None, exitFunction, pool);
            thread.Set("daemon", false);
            thread.CallMethod("start");
        }
    }
}
