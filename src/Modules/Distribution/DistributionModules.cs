using Ambrix;
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;

namespace Modules.Distribution;

/// <summary>
/// The modules "msgpack", "bson" and "ujson", and the native modules "_cmsgpack" and "_cbson". The operating system's
/// distribution packages them for its own interpreter. Other interpreters have them only if they were installed separately.
/// </summary>
public static class DistributionModules
{
    /// <summary>
    /// Makes the modules importable and logs which are missing. Must be called after the interpreter has started.
    /// </summary>
    public static void Install(PythonInstallation installation)
    {
        using PyObject packages = VAzaviz.CreateModule("distribution_packages", ReadSource());
        string[] missing = packages.CallMethod<string[]>("install", PyValue.Of(installation.Packages.ToArray()));
        if (missing.Length > 0)
            XLog.Warn($"Scripts cannot import {string.Join(", ", missing)}: {PythonLibrary.Path} has no such packages.");
    }

    static string ReadSource()
    {
        using Stream source = typeof(DistributionModules).Assembly.GetManifestResourceStream("packages.py")!;
        return new StreamReader(source).ReadToEnd();
    }
}
