using Interpreter.Binding;
using Interpreter.CApi;

namespace Interpreter.Runtime;

// Starts and stops the interpreter. The thread that starts it becomes its main thread and holds the interpreter lock permanently.
// The interpreter can be restarted after a stop.
public static unsafe partial class VAzaviz
{
    /// <summary>
    /// Gets the callback for printed text and uncaught exceptions. It is called for each write, on the writing thread.
    /// </summary>
    internal static Action<string>? Writer { get; private set; }

    /// <summary>
    /// Starts the interpreter with the given import paths only. Returns false if it is already running. Built-in modules must be
    /// installed before.
    /// </summary>
    /// <exception cref="PythonLibraryException">A path is not absolute.</exception>
    public static bool Initialize(PythonInstallation installation, params IReadOnlyList<string> path)
    {
        LogInfo("VAzaviz_Initialize Start!");
        if (CPython.Py_IsInitialized() != 0)
            return false;
        if (path.FirstOrDefault(entry => !Path.IsPathFullyQualified(entry)) is { } relative)
            throw new PythonLibraryException($"The import path \"{relative}\" is not absolute.");

        // Do not load the site module: it would add the player's own Python packages to the import paths.
        *(int*)PythonLibrary.GetData("Py_NoSiteFlag") = 1;
        *(int*)PythonLibrary.GetData("Py_UTF8Mode") = 1;
        var variables = new Dictionary<string, string>
        {
            ["PYTHONHOME"] = installation.Prefix,
            ["PYTHONPATH"] = string.Join(Path.PathSeparator, path),
            ["PYTHONUTF8"] = "1",
            ["PYTHONIOENCODING"] = "utf-8:backslashreplace",
        };
        using (new TemporaryEnvironment(variables))
            CPython.Py_InitializeEx(installSignalHandlers: 0);
        InterpreterSession.Begin();

        // The interpreter has appended the directories of the installation to the path.
        SetSysAttribute("path"u8, PyValue.Of(path));
        SetSysAttribute("argv"u8, PyValue.Of<IReadOnlyList<string>>([""]));
        RemoveFromEnvironment(variables.Keys);
        ScriptCallStack.Register();
        LogInfo("VAzaviz_Initialize End!");
        return true;
    }

    /// <summary>Redirects printed text and uncaught exceptions of scripts to a callback.</summary>
    public static void HookWrite(Action<string>? writer)
    {
        if (writer is null)
        {
            LogError("VAzaviz_HookWrite log_func is null");
            return;
        }
        BorrowedRef module = GetModule("VAzaviz");
        if (module.IsNull)
        {
            LogError("VAzaviz_HookWrite failed, VAzaviz module is not found");
            return;
        }
        Writer = writer;
        SetSysAttribute("stdout"u8, module);
        SetSysAttribute("stderr"u8, module);
        using var output = new PyObject(module);
        using PyObject hook = output.Get("ExceptHook");
        SetSysAttribute("excepthook"u8, hook);
    }

    /// <summary>
    /// Stops the interpreter. All references become invalid. If a script thread does not end, only the exit handlers of the
    /// scripts run, and the interpreter stays in memory until the process ends.
    /// </summary>
    public static void Shutdown()
    {
        if (InterpreterSession.CurrentId == 0)
            return;
        LogInfo("VAzaviz_Finalize Start!");
        string[] threads = ScriptThreads.WaitForExit();
        InterpreterSession.End();
        SetSysAttribute("stdout"u8, Builtins.None);
        SetSysAttribute("stderr"u8, Builtins.None);
        SetSysAttribute("excepthook"u8, Builtins.None);
        Writer = null;
        if (threads.Length > 0)
        {
            LogError($"VAzaviz_Finalize stopped waiting for these script threads: {string.Join(", ", threads)}");
            ScriptThreads.RunExitHandlers();
            InterpreterSession.Abandon();
            return;
        }
        // Tools that read the log know these names of the stages.
        LogInfo("VAzaviz_Finalize pybind11!");
        CPython.Py_FinalizeEx();
        LogInfo("VAzaviz_Finalize PyRegister Destroy!");
        LogInfo("VAzaviz_Finalize End!");
    }

    /// <summary>Returns an attribute of the module sys, or null.</summary>
    static BorrowedRef GetSysAttribute(ReadOnlySpan<byte> name)
    {
        fixed (byte* utf8 = name)
            return CPython.PySys_GetObject(utf8);
    }

    static void SetSysAttribute(ReadOnlySpan<byte> name, PyValue value)
    {
        fixed (byte* utf8 = name)
            CPython.PySys_SetObject(utf8, new(value.Pointer));
        CPython.Release(value.Pointer);
    }

    /// <summary>Removes variables from <c>os.environ</c>, which scripts can pass to other programs.</summary>
    static void RemoveFromEnvironment(IEnumerable<string> variables)
    {
        using var posix = PyObject.Import("posix");
        using PyObject environment = posix.Get("environ");
        foreach (string variable in variables)
        {
            using NewRef name = ToPython.Value(System.Text.Encoding.UTF8.GetBytes(variable));
            if (CPython.PyDict_DelItem(environment.Ref, name.Borrow()) != 0)
                CPython.PyErr_Clear();
        }
    }
}
