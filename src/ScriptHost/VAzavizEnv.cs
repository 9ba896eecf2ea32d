using System.Diagnostics;
using Ambrix;
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;

namespace ScriptHost;

/// <summary>
/// The script host: it starts and stops the interpreter, and C# calls scripts through it. All of it belongs to the main
/// thread, on which it was started.
/// </summary>
public static partial class VAzavizEnv
{
    static readonly PrintedText printed = new(HookWriteFunc);

    /// <summary>Whether scripts can run.</summary>
    public static bool isInited => InterpreterRun.Number != 0;

    /// <summary>Whether scripts get an exception when a call into C# fails. Otherwise the log tells of it and they go on.</summary>
    public static bool isThrowCsTrace { get; set; } = true;

    /// <summary>Whether such an exception says where in C# it comes from.</summary>
    public static bool isPrintCsTraceback { get; set; } = true;

    /// <summary>The answer of the last debug command, which scripts leave here for tools.</summary>
    internal static string GMResultStr { get; set; } = "";

    /// <summary>
    /// Starts the interpreter with what scripts import from, and sends what they print to the log. False when it runs
    /// already.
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
        VAzaviz.HookWrite(printed.Write);
        return true;
    }

    /// <summary>
    /// Stops the interpreter, with the next frame when a script is what asks for it. Handles on script objects that are still
    /// held do nothing from then on.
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
    /// Lets go of the script objects that C# has dropped since the last call, and hands on what was printed without a line
    /// end. Once a frame.
    /// </summary>
    public static void CollectUpdate()
    {
        if (!isInited)
            return;
        InterpreterRun.ReleaseDropped();
        printed.Flush();
    }

    /// <summary>Whether scripts can be called now. A call from another thread is dropped, and the log tells of it.</summary>
    public static bool CheckEnv() => isInited && (InterpreterRun.OnMainThread || ReportThread());

    /// <summary>The same for calls whose result somebody waits for.</summary>
    static bool CheckInvoke() => isInited && (InterpreterRun.OnMainThread ? true : throw WrongThread());

    static bool ReportThread()
    {
        XLog.Error($"VAzaviz not run main thread, Traceback:{new StackTrace(2)}", func: nameof(CheckEnv));
        return false;
    }

    static InvalidOperationException WrongThread() => new($"VAzaviz not run main thread, traceback:{new StackTrace(2)}");

    /// <summary>Tells the log how many objects of each type scripts hold.</summary>
    public static void DebugInfo() => Proxies.Pool.DebugInfo();

    static void HookWriteFunc(string text)
    {
        Engine.Debug.Log(text);
        XLog.Info(text);
    }
}
