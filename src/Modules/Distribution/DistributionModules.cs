using Ambrix;
using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;

namespace Modules.Distribution;

/// <summary>
/// The modules "_cmsgpack", "_cbson" and "ujson": packages that the distribution builds for its own interpreter. Another
/// interpreter has them only if they were installed with it.
/// </summary>
public static class DistributionModules
{
    /// <summary>Makes them importable, and says in the log which are missing. Call after the interpreter has started.</summary>
    public static void Install(PythonInstallation installation)
    {
        using PyObject packages = VAzaviz.MakeModule("distribution_packages", ReadSource());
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
