using System.Collections.Concurrent;
using System.Runtime.ExceptionServices;
using System.Text;
using Engine;
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;

namespace Tests.Scripts;

/// <summary>
/// A Python interpreter that all tests of the process share. It runs on a separate thread, which takes the role of the client's
/// main thread, and has the native modules of the test project and of its dependencies. The environment variable PYTHON_LIBRARY
/// specifies its library; the default is the distribution's.
/// </summary>
public static class Python
{
    static readonly BlockingCollection<Action> workItems = [];
    static readonly Thread interpreterThread = StartThread();

    /// <summary>Runs the test body on the interpreter's thread and rethrows its exception.</summary>
    public static void Run(Action body)
    {
        ExceptionDispatchInfo? error = null;
        using var completion = new ManualResetEventSlim();
        workItems.Add(() =>
        {
            try
            {
                body();
            }
            catch (Exception e)
            {
                error = ExceptionDispatchInfo.Capture(e);
            }
            completion.Set();
        });
        completion.Wait();
        error?.Throw();
    }

    /// <summary>Runs a script in a new namespace. Failed assertions of the script make the test fail.</summary>
    public static void RunScript(string script) => Run(() => Execute(script));

    /// <summary>Asserts that a script raises an exception.</summary>
    /// <param name="error">The start of the exception text, such as "TypeError: ".</param>
    public static void AssertRaises(string error, string script) =>
        Assert.StartsWith(error, Assert.Throws<PyError>(() => RunScript(script)).Message);

    /// <summary>Runs a script from a test body that is already on the interpreter's thread.</summary>
    public static unsafe void Execute(string script)
    {
        using NewRef globals = CPython.PyDict_New();
        fixed (
            byte* code = Encoding.UTF8.GetBytes(script + "\n\0"),
                file = "<test>"u8,
                builtins = "__builtins__"u8
        )
        {
            CPython.PyDict_SetItemString(globals.Borrow(), builtins, CPython.PyEval_GetBuiltins());
            using NewRef compiled = PyError.Check(CPython.Py_CompileString(code, file, CPython.FileInput));
            using NewRef result = CPython.PyEval_EvalCode(compiled.Borrow(), globals.Borrow(), globals.Borrow());
            if (!result.IsNull)
                return;
            var error = PyError.TakePending();
            using PyObject traceback = error.Value!.Get("__traceback__");
            throw ExceptionDispatchInfo.SetRemoteStackTrace(error, FormatTraceback(traceback, script.Split('\n')).TrimEnd());
        }
    }

    /// <summary>
    /// Formats a traceback with the innermost line first. It includes the source lines, as a failed Python assertion has no
    /// message.
    /// </summary>
    static string FormatTraceback(PyObject traceback, string[] sourceLines)
    {
        if (!traceback.TryGet("tb_frame", out PyObject? frame))
            return "";
        using PyObject code = frame.Get("f_code");
        using PyObject file = code.Get("co_filename");
        using PyObject line = traceback.Get("tb_lineno");
        using PyObject next = traceback.Get("tb_next");
        frame.Dispose();
        string sourceLine = file.ToString() == "<test>" ? sourceLines[line.As<int>() - 1].Trim() : "";
        return $"{FormatTraceback(next, sourceLines)}   at {file}:{line} {sourceLine}\n";
    }

    /// <summary>
    /// Stops the interpreter and starts a new one, from a test body that is already on the interpreter's thread.
    /// </summary>
    public static void Restart()
    {
        InterpreterSession.End();
        Assert.Equal(0, CPython.Py_FinalizeEx());
        Initialize();
    }

    static void Initialize()
    {
        CPython.Py_InitializeEx(0);
        InterpreterSession.Begin();
    }

    static Thread StartThread()
    {
        var thread = new Thread(() =>
        {
            PythonLibrary.Load(Environment.GetEnvironmentVariable("PYTHON_LIBRARY"));
            NativeModules.Install(Features.Assemblies);
            Initialize();
            foreach (Action action in workItems.GetConsumingEnumerable())
                action();
        })
        {
            IsBackground = true,
            Name = "interpreter",
        };
        thread.Start();
        return thread;
    }
}
