using System.Reflection;
using Interpreter.Binding;

namespace Interpreter.Runtime;

/// <summary>Finds the Python modules that are written in C#, so that a new one needs no entry in any list.</summary>
public static class NativeModules
{
    /// <summary>Makes every module of the assemblies importable. Call it once, before the interpreter's first start.</summary>
    public static void Install(params IEnumerable<Assembly> assemblies)
    {
        // A sub-module comes with its parent.
        foreach (var module in assemblies.SelectMany(assembly => assembly.GetCustomAttributes<ModuleClassAttribute>()))
            ((PyModule)module.Class.GetProperty("Module")!.GetValue(null)!).Install();
    }
}
