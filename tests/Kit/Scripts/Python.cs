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
    static readonly BlockingCollection<Action> work = [];
    static readonly Thread thread = Start();

    /// <summary>Runs the test body on the interpreter's thread and rethrows its exception.</summary>
    public static void Run(Action body)
    {
        ExceptionDispatchInfo? fault = null;
        using var done = new ManualResetEventSlim();
        work.Add(() =>
        {
            try
            {
                body();
            }
            catch (Exception e)
            {
                fault = ExceptionDispatchInfo.Capture(e);
            }
            done.Set();
        });
        done.Wait();
        fault?.Throw();
    }

    /// <summary>Runs a script in a new namespace. Failed assertions of the script make the test fail.</summary>
    public static void Script(string text) => Run(() => Execute(text));

    /// <summary>Asserts that a script raises an exception.</summary>
    /// <param name="error">The start of the exception text, such as "TypeError: ".</param>
    public static void Raises(string error, string text) =>
        Assert.StartsWith(error, Assert.Throws<PyError>(() => Script(text)).Message);

    /// <summary>Runs a script from a test body that is already on the interpreter's thread.</summary>
    public static unsafe void Execute(string text)
    {
        using NewRef names = CPython.PyDict_New();
        fixed (
            byte* code = Encoding.UTF8.GetBytes(text + "\n\0"),
                file = "<test>"u8,
                builtins = "__builtins__"u8
        )
        {
            CPython.PyDict_SetItemString(names.Borrow(), builtins, CPython.PyEval_GetBuiltins());
            using NewRef compiled = PyError.Check(CPython.Py_CompileString(code, file, CPython.FileInput));
            using NewRef result = CPython.PyEval_EvalCode(compiled.Borrow(), names.Borrow(), names.Borrow());
            if (!result.IsNull)
                return;
            var error = PyError.TakePending();
            using PyObject traceback = error.Value!.Get("__traceback__");
            throw ExceptionDispatchInfo.SetRemoteStackTrace(error, TraceOf(traceback, text.Split('\n')).TrimEnd());
        }
    }

    /// <summary>
    /// Formats a traceback with the innermost line first. It includes the source lines, as a failed Python assertion has no
    /// message.
    /// </summary>
    static string TraceOf(PyObject step, string[] script)
    {
        if (!step.TryGet("tb_frame", out PyObject? frame))
            return "";
        using PyObject code = frame.Get("f_code");
        using PyObject file = code.Get("co_filename");
        using PyObject line = step.Get("tb_lineno");
        using PyObject next = step.Get("tb_next");
        frame.Dispose();
        string text = file.ToString() == "<test>" ? script[line.As<int>() - 1].Trim() : "";
        return $"{TraceOf(next, script)}   at {file}:{line} {text}\n";
    }

    /// <summary>
    /// Stops the interpreter and starts a new one, from a test body that is already on the interpreter's thread.
    /// </summary>
    public static void Restart()
    {
        InterpreterRun.End();
        Assert.Equal(0, CPython.Py_FinalizeEx());
        Begin();
    }

    static void Begin()
    {
        CPython.Py_InitializeEx(0);
        InterpreterRun.Begin();
    }

    static Thread Start()
    {
        var main = new Thread(() =>
        {
            PythonLibrary.Load(Environment.GetEnvironmentVariable("PYTHON_LIBRARY"));
            NativeModules.Install(Features.Assemblies);
            Begin();
            foreach (Action action in work.GetConsumingEnumerable())
                action();
        })
        {
            IsBackground = true,
            Name = "interpreter",
        };
        main.Start();
        return main;
    }
}
