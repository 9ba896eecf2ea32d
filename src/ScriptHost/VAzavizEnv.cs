using System.Diagnostics;
using Ambrix;
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;

namespace ScriptHost;

/// <summary>
/// The script host. It starts and stops the interpreter, and C# uses it to call scripts. All members must be used on the main
/// thread, on which the interpreter was started.
/// </summary>
public static partial class VAzavizEnv
{
    static readonly PrintBuffer printBuffer = new(HookWriteFunc);

    /// <summary>Gets whether the interpreter is running.</summary>
    public static bool isInited => InterpreterSession.CurrentId != 0;

    /// <summary>
    /// Gets or sets whether a failed call from a script to C# raises an exception. If not, the error is logged and the script
    /// continues. Constructors and operators always raise an exception.
    /// </summary>
    public static bool isThrowCsTrace { get; set; } = true;

    /// <summary>
    /// Gets or sets whether the exception for a failed call from a script to C# contains the C# stack trace or, after incorrect
    /// use, a hint.
    /// </summary>
    public static bool isPrintCsTraceback { get; set; } = true;

    /// <summary>Gets or sets the result of the last debug command, which scripts store here for tools.</summary>
    internal static string GMResultStr { get; set; } = "";

    /// <summary>
    /// Starts the interpreter with the given import paths and redirects the output of scripts to the log. Returns false if the
    /// interpreter is already running.
    /// </summary>
    public static bool Init(PythonInstallation installation, params IReadOnlyList<string> path)
    {
        if (isInited)
        {
            Engine.Debug.LogError("VAzavizEnv had inited error!");
            return false;
        }
        if (!VAzaviz.Initialize(installation, path))
            return false;
        VAzaviz.HookWrite(printBuffer.Write);
        return true;
    }

    /// <summary>
    /// Stops the interpreter. If a script calls the method, the interpreter stops in the next frame. All handles of script
    /// objects are invalid afterwards.
    /// </summary>
    public static void Final()
    {
        if (!isInited)
            return;
        if (!CPython.PyEval_GetFrame().IsNull)
        {
            MainThread.Post(Final);
            return;
        }
        HotFix.Clear();
        PyDelegateMgr.Clear();
        CollectUpdate();
        VAzaviz.Shutdown();
    }

    /// <summary>
    /// Releases the script objects that C# no longer uses, and logs printed text without a line break. Call this once per frame.
    /// </summary>
    public static void CollectUpdate()
    {
        if (!isInited)
            return;
        InterpreterSession.ReleaseDropped();
        printBuffer.Flush();
    }

    /// <summary>
    /// Returns whether scripts can be called now. On other threads than the main thread, the method logs an error and returns
    /// false.
    /// </summary>
    public static bool CheckEnv() => isInited && (InterpreterSession.IsMainThread || LogWrongThread());

    /// <summary>
    /// Returns whether scripts can be called now. Throws an exception on other threads than the main thread, because the caller
    /// needs a result.
    /// </summary>
    static bool CheckInvoke() => isInited && (InterpreterSession.IsMainThread ? true : throw CreateThreadException());

    static bool LogWrongThread()
    {
        XLog.Error($"VAzaviz not run main thread, Traceback:{new StackTrace(2)}", func: nameof(CheckEnv));
        return false;
    }

    static InvalidOperationException CreateThreadException() =>
        new($"VAzaviz not run main thread, traceback:{new StackTrace(2)}");

    /// <summary>Logs the number of objects of each type that scripts use.</summary>
    public static void DebugInfo() => Proxies.Pool.DebugInfo();

    static void HookWriteFunc(string text)
    {
        Engine.Debug.Log(text);
        XLog.Info(text);
    }
}
