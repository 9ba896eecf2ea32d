using System.Text;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Benchmarks.Interpreter;

/// <summary>The base class for benchmarks that run Python scripts.</summary>
public abstract class ScriptBenchmark : Benchmark
{
    /// <summary>Starts the interpreter if it is not running, and registers modules.</summary>
    protected static void StartInterpreter(params ReadOnlySpan<PyModule> modules)
    {
        PythonLibrary.Load();
        if (CPython.Py_IsInitialized() == 0)
        {
            CPython.Py_InitializeEx(0);
            InterpreterSession.Begin();
        }
        foreach (PyModule module in modules)
            Import(module);
    }

    /// <summary>Runs a script from the output directory and returns the value of an expression in its namespace.</summary>
    protected static unsafe T Evaluate<T>(string file, string expression)
    {
        string script = File.ReadAllText(Path.Combine(AppContext.BaseDirectory, file));
        using PyObject names = PyObject.FromOwned(CPython.PyDict_New())!;
        fixed (
            byte* code = Encoding.UTF8.GetBytes($"{script}\nresult = {expression}\0"),
                name = Encoding.UTF8.GetBytes(file + '\0'),
                builtins = "__builtins__"u8
        )
        {
            CPython.PyDict_SetItemString(names.Ref, builtins, CPython.PyEval_GetBuiltins());
            using NewRef compiled = PyError.Check(CPython.Py_CompileString(code, name, CPython.FileInput));
            PyError.Check(CPython.PyEval_EvalCode(compiled.Borrow(), names.Ref, names.Ref)).Dispose();
        }
        return names.CallMethod<T>("get", "result");
    }

    /// <summary>Adds a module to the running interpreter.</summary>
    static unsafe void Import(PyModule module)
    {
        using NewRef instance = PyError.Check(new NewRef(module.Import()));
        fixed (byte* name = Encoding.UTF8.GetBytes(module.Name + '\0'))
            PyError.Check(CPython.PyDict_SetItemString(CPython.PyImport_GetModuleDict(), name, instance.Borrow()));
    }
}
