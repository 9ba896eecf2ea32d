using System.Collections.Concurrent;
using System.Reflection;
using System.Runtime.ExceptionServices;
using System.Text;
using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Dido;

namespace Modules.Tests.Support;

/// <summary>
/// One interpreter with all native modules for the whole test process, on a thread of its own that plays the client's main
/// thread.
/// </summary>
public static class Python
{
    static readonly BlockingCollection<Action> work = [];
    static readonly Thread thread = Start();

    /// <summary>Runs the test body on the interpreter's thread.</summary>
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

    /// <summary>Runs script text in a fresh namespace; its asserts are the test.</summary>
    public static void Script(string text) => Run(() => Execute(text));

    static unsafe void Execute(string text)
    {
        using NewRef names = CPython.PyDict_New();
        fixed (
            byte* code = Encoding.UTF8.GetBytes(text + "\n\0"),
                file = "<test>\0"u8,
                builtins = "__builtins__\0"u8
        )
        {
            CPython.PyDict_SetItemString(names.Borrow(), builtins, CPython.PyEval_GetBuiltins());
            using NewRef compiled = PyError.Check(CPython.Py_CompileString(code, file, CPython.FileInput));
            PyError.Check(CPython.PyEval_EvalCode(compiled.Borrow(), names.Borrow(), names.Borrow())).Dispose();
        }
    }

    static Thread Start()
    {
        var main = new Thread(() =>
        {
            PythonLibrary.Load(Environment.GetEnvironmentVariable("PYTHON_LIBRARY"));
            foreach (var module in NativeModules())
                module.Install();
            CPython.Py_InitializeEx(0);
            InterpreterRun.Begin();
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

    /// <summary>All that the assembly declares; sub-modules come with theirs.</summary>
    static IEnumerable<PyModule> NativeModules() =>
        from type in typeof(DidoModule).Assembly.GetTypes()
        let declared = type.GetCustomAttribute<PyModuleAttribute>()
        where declared != null && !declared.Name.Contains('.')
        select (PyModule)type.GetProperty("Module")!.GetValue(null)!;
}
