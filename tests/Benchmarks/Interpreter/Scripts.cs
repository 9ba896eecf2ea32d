using System.Text;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Benchmarks.Interpreter;

/// <summary>Runs the scripts of benchmarks, in one interpreter for all of them.</summary>
static unsafe class Scripts
{
    /// <summary>Runs script text with these native modules at hand; answers with its variables.</summary>
    public static PyObject Run(string script, params ReadOnlySpan<PyModule> modules)
    {
        PythonLibrary.Load();
        if (CPython.Py_IsInitialized() == 0)
        {
            CPython.Py_InitializeEx(0);
            InterpreterRun.Begin();
        }
        foreach (PyModule module in modules)
            Import(module);
        NewRef names = CPython.PyDict_New();
        fixed (
            byte* code = Encoding.UTF8.GetBytes(script + '\0'),
                file = "benchmark.py"u8,
                builtins = "__builtins__"u8
        )
        {
            CPython.PyDict_SetItemString(names.Borrow(), builtins, CPython.PyEval_GetBuiltins());
            using NewRef compiled = PyError.Check(CPython.Py_CompileString(code, file, CPython.FileInput));
            PyError.Check(CPython.PyEval_EvalCode(compiled.Borrow(), names.Borrow(), names.Borrow())).Dispose();
        }
        return PyObject.Take(names)!;
    }

    /// <summary>Adds a module to the interpreter that runs already.</summary>
    static void Import(PyModule module)
    {
        BorrowedRef known = CPython.PyImport_GetModuleDict();
        fixed (byte* name = Encoding.UTF8.GetBytes(module.Name + '\0'))
        {
            if (!CPython.PyDict_GetItemString(known, name).IsNull)
                return;
            using NewRef made = PyError.Check(new NewRef(module.Import()));
            PyError.Check(CPython.PyDict_SetItemString(known, name, made.Borrow()));
        }
    }
}
