using System.Text;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Interpreter.Runtime;

// Runs code and calls functions. Exceptions are displayed and not passed on. SystemExit does not end the client.
public static unsafe partial class VAzaviz
{
    /// <summary>Runs source code in the module <c>__main__</c>.</summary>
    /// <param name="fileName">The file name for tracebacks. If the file exists, they show its lines.</param>
    public static void PyRunSimpleString(string data, string fileName = "<string>") =>
        RunInMainModule(Encoding.UTF8.GetBytes(data), fileName, CPython.IgnoreCookie);

    /// <summary>Runs the content of a file in the module <c>__main__</c>. The file can declare its encoding.</summary>
    public static void PyRunFile(byte[] content, string fileName) => RunInMainModule(content, fileName, flags: 0);

    static void RunInMainModule(byte[] source, string fileName, int flags)
    {
        fixed (byte* main = "__main__"u8)
            ShowError(Execute(CPython.PyImport_AddModule(main), source, fileName, flags)).Dispose();
    }

    /// <summary>Creates a module from source code and registers it for imports.</summary>
    /// <exception cref="PyError">The code has raised an exception.</exception>
    public static PyObject CreateModule(string name, string source)
    {
        fixed (
            byte* utf8 = Encoding.UTF8.GetBytes(name + '\0'),
                builtins = "__builtins__"u8
        )
        {
            BorrowedRef module = CPython.PyImport_AddModule(utf8);
            PyError.Check(CPython.PyDict_SetItemString(CPython.PyModule_GetDict(module), builtins, CPython.PyEval_GetBuiltins()));
            PyError.Check(Execute(module, Encoding.UTF8.GetBytes(source), name + ".py", CPython.IgnoreCookie)).Dispose();
            return new(module);
        }
    }

    static NewRef Execute(BorrowedRef module, byte[] source, string fileName, int flags)
    {
        // The compiler would ignore everything after a zero byte.
        if (source.Contains((byte)0))
            return new(PyError.Fail(PyError.ValueError($"{fileName} contains null characters and may be damaged")));
        int* allFlags = stackalloc int[] { flags, 0 };
        byte[] nullTerminated = [.. source, 0];
        fixed (
            byte* code = nullTerminated,
                name = Encoding.UTF8.GetBytes(fileName + '\0')
        )
        {
            BorrowedRef globals = CPython.PyModule_GetDict(module);
            using NewRef compiled = CPython.Py_CompileStringExFlags(code, name, CPython.FileInput, allFlags, optimize: -1);
            return compiled.IsNull ? default : CPython.PyEval_EvalCode(compiled.Borrow(), globals, globals);
        }
    }

    /// <summary>
    /// Calls a function of a module. Returns null if it raised an exception, and None if the function does not exist.
    /// </summary>
    /// <param name="args">The positional arguments as a tuple.</param>
    /// <param name="kwargs">The keyword arguments as a dict, or null.</param>
    public static NewRef PyRun(string? moduleName, string? funcName, BorrowedRef args, BorrowedRef kwargs = default)
    {
        using NewRef function = FindFunction(moduleName, funcName, args, nameof(PyRun));
        return function.IsNull ? ToPython.None : ShowError(CPython.PyObject_Call(function.Borrow(), args, kwargs));
    }

    /// <summary>
    /// Calls a function of a module and ignores its result. Does nothing if the function does not exist or is not callable.
    /// </summary>
    public static void PyRunNoRet(string? moduleName, string? funcName, BorrowedRef args, BorrowedRef kwargs = default)
    {
        using NewRef function = FindFunction(moduleName, funcName, args, nameof(PyRunNoRet));
        if (!function.IsNull && TypeChecks.IsCallable(function.Borrow()))
            ShowError(CPython.PyObject_Call(function.Borrow(), args, kwargs)).Dispose();
    }

    /// <summary>
    /// Calls a Python object. Returns null if the call raised an exception, and None if the object is not callable.
    /// </summary>
    /// <inheritdoc cref="PyRun"/>
    public static NewRef PyObject_Call(BorrowedRef callable, BorrowedRef args, BorrowedRef kwargs = default)
    {
        if (IsNull(callable) || IsNull(args) || !TypeChecks.IsCallable(callable))
            return ToPython.None;
        return ShowError(CPython.PyObject_Call(callable, args, kwargs));
    }

    /// <summary>Calls a Python object and ignores its result. Does nothing if the object is not callable.</summary>
    public static void PyObject_CallNoRet(BorrowedRef callable, BorrowedRef args, BorrowedRef kwargs = default)
    {
        if (!IsNull(callable) && !IsNull(args) && TypeChecks.IsCallable(callable))
            ShowError(CPython.PyObject_Call(callable, args, kwargs)).Dispose();
    }

    /// <summary>Adds a directory or archive at the start of the import paths.</summary>
    public static void PyInsertPath(string path)
    {
        BorrowedRef entries = GetSysAttribute("path"u8);
        if (entries.IsNull)
        {
            LogError("VAzaviz_PyInsertPath get sys module error");
            return;
        }
        using NewRef entry = ToPython.Value(path);
        if (CPython.PyList_Insert(entries, 0, entry.Borrow()) != 0)
            PyError.TakePending().Show();
    }

    /// <summary>
    /// Returns a module and imports it if necessary. Returns null after a failed import, whose error is displayed.
    /// </summary>
    public static BorrowedRef GetModule(string name)
    {
        BorrowedRef loaded = FindLoaded(name);
        if (!loaded.IsNull)
            return loaded;
        fixed (byte* text = Encoding.UTF8.GetBytes(name + '\0'))
        {
            // The dictionary of loaded modules keeps the module alive.
            using NewRef imported = ShowError(CPython.PyImport_ImportModule(text));
            return imported.Borrow();
        }
    }

    /// <summary>Returns whether a module has been imported.</summary>
    public static bool CheckModule(string name) => !FindLoaded(name).IsNull;

    static BorrowedRef FindLoaded(string name)
    {
        BorrowedRef module = CPython.PyDict_GetItemWithError(CPython.PyImport_GetModuleDict(), PyNames.Intern(name));
        if (module.IsNull)
            CPython.PyErr_Clear();
        return module;
    }

    static NewRef FindFunction(string? module, string? function, BorrowedRef args, string caller)
    {
        if (module is not null && function is not null && !args.IsNull)
            return FindFunction(module, function, caller);
        LogError($"VAzaviz_{caller} param is null", function: caller);
        return default;
    }

    /// <summary>
    /// Returns a function of a module, which is imported if necessary. If the module or the function does not exist, displays
    /// the error and returns null.
    /// </summary>
    public static NewRef FindFunction(string module, string function, string caller = nameof(PyRun))
    {
        BorrowedRef moduleReference = GetModule(module);
        if (!moduleReference.IsNull)
            return ShowError(PyNames.GetAttribute(moduleReference, function));
        LogError($"VAzaviz_{caller} module({module}) is not exist", function: caller);
        return default;
    }

    /// <summary>Displays the error of a failed call and returns the result.</summary>
    static NewRef ShowError(NewRef result)
    {
        if (result.IsNull)
            PyError.TakePending().Show();
        return result;
    }
}
