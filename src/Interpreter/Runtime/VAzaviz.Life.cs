using Interpreter.Binding;
using Interpreter.CApi;

namespace Interpreter.Runtime;

/// <summary>
/// Start and stop of the interpreter. The thread that starts it is its main thread and holds the interpreter lock for good.
/// After a stop it can start again.
/// </summary>
public static unsafe partial class VAzaviz
{
    /// <summary>Receives what scripts print, in the pieces in which they write it, on the thread that writes.</summary>
    internal static Action<string>? Writer { get; private set; }

    /// <summary>
    /// Starts the interpreter, with exactly these archives and folders to import from; false when it runs already. Built-in
    /// modules have to be installed before.
    /// </summary>
    /// <exception cref="PythonLibraryException">A path is not absolute.</exception>
    public static bool Initialize(PythonInstallation installation, params IReadOnlyList<string> path)
    {
        Tell("VAzaviz_Initialize Start!");
        if (CPython.Py_IsInitialized() != 0)
            return false;
        if (path.FirstOrDefault(entry => !Path.IsPathFullyQualified(entry)) is { } relative)
            throw new PythonLibraryException($"Scripts import from absolute paths only, not from \"{relative}\".");

        // Without the site module: it would add the folders of the player's own Python packages.
        *(int*)PythonLibrary.Data("Py_NoSiteFlag") = 1;
        *(int*)PythonLibrary.Data("Py_UTF8Mode") = 1;
        var variables = new Dictionary<string, string>
        {
            ["PYTHONHOME"] = installation.Prefix,
            ["PYTHONPATH"] = string.Join(Path.PathSeparator, path),
            ["PYTHONUTF8"] = "1",
            ["PYTHONIOENCODING"] = "utf-8:backslashreplace",
        };
        using (new StartEnvironment(variables))
            CPython.Py_InitializeEx(installSignalHandlers: 0);
        InterpreterRun.Begin();

        // The start put the folders of the installation behind ours.
        SetSys("path"u8, PyValue.Of(path));
        SetSys("argv"u8, PyValue.Of<IReadOnlyList<string>>([""]));
        Forget(variables.Keys);
        HungScripts.Watch();
        Tell("VAzaviz_Initialize End!");
        return true;
    }

    /// <summary>Sends what scripts print, and the errors that they leave, to the host.</summary>
    public static void HookWrite(Action<string>? writer)
    {
        if (writer is null)
        {
            Report("VAzaviz_HookWrite log_func is null");
            return;
        }
        BorrowedRef module = GetModule("VAzaviz");
        if (module.IsNull)
        {
            Report("VAzaviz_HookWrite failed, VAzaviz module is not found");
            return;
        }
        Writer = writer;
        SetSys("stdout"u8, module);
        SetSys("stderr"u8, module);
        using var output = new PyObject(module);
        using PyObject hook = output.Get("ExceptHook");
        SetSys("excepthook"u8, hook);
    }

    /// <summary>
    /// Stops the interpreter. References that are still held are void from then on. When a script's thread does not end, the
    /// interpreter stays as it is until the process ends, and only the scripts' exit handlers run.
    /// </summary>
    public static void Shutdown()
    {
        if (InterpreterRun.Number == 0)
            return;
        Tell("VAzaviz_Finalize Start!");
        string[] threads = ScriptThreads.End();
        InterpreterRun.End();
        SetSys("stdout"u8, Known.None);
        SetSys("stderr"u8, Known.None);
        SetSys("excepthook"u8, Known.None);
        Writer = null;
        if (threads.Length > 0)
        {
            Report($"VAzaviz_Finalize gave up: these script threads do not end: {string.Join(", ", threads)}");
            ScriptThreads.RunExitHandlers();
            InterpreterRun.Abandon();
            return;
        }
        // These records keep the names of the stages by which the log's readers know them.
        Tell("VAzaviz_Finalize pybind11!");
        CPython.Py_FinalizeEx();
        Tell("VAzaviz_Finalize PyRegister Destroy!");
        Tell("VAzaviz_Finalize End!");
    }

    /// <summary>An attribute of the module sys, or null.</summary>
    static BorrowedRef FindSys(ReadOnlySpan<byte> name)
    {
        fixed (byte* text = name)
            return CPython.PySys_GetObject(text);
    }

    static void SetSys(ReadOnlySpan<byte> name, PyValue value)
    {
        fixed (byte* text = name)
            CPython.PySys_SetObject(text, new(value.Pointer));
        CPython.Release(value.Pointer);
    }

    /// <summary>Scripts hand their copy of the environment to the programs that they start.</summary>
    static void Forget(IEnumerable<string> variables)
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
