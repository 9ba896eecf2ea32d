using Interpreter.Binding;
using Interpreter.CApi;

namespace Interpreter.Runtime;

/// <summary>Start and stop of the interpreter, on the thread that is then its main thread.</summary>
public static unsafe partial class VAzaviz
{
    /// <summary>
    /// Starts the interpreter with exactly these archives and folders to import from; false when one runs already. Built-in
    /// modules must be installed before.
    /// </summary>
    /// <exception cref="PythonLibraryException">The interpreter cannot start.</exception>
    public static bool Initialize(PythonInstallation installation, params IReadOnlyList<string> path)
    {
        Log("Initialize Start!");
        if (CPython.Py_IsInitialized() != 0)
            return false;
        if (path.FirstOrDefault(entry => !Path.IsPathFullyQualified(entry)) is { } relative)
            throw new PythonLibraryException($"Scripts can only import from absolute paths, not from \"{relative}\".");

        *(int*)PythonLibrary.Data("Py_NoSiteFlag") = 1;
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
        SetSys("path", path);
        SetSys("argv", [""]);
        HideEnvironment(variables.Keys);
        Log("Initialize End!");
        return true;
    }
}
