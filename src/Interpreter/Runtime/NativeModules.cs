using System.Reflection;
using Interpreter.Binding;

namespace Interpreter.Runtime;

/// <summary>Registers all Python modules that are implemented in C#.</summary>
public static class NativeModules
{
    /// <summary>
    /// Registers all modules of the assemblies. Must be called once, before the interpreter starts for the first time.
    /// </summary>
    public static void Install(params IEnumerable<Assembly> assemblies)
    {
        // Submodules are registered with their parent module.
        foreach (var module in assemblies.SelectMany(assembly => assembly.GetCustomAttributes<ModuleClassAttribute>()))
            ((PyModule)module.Class.GetProperty("Module")!.GetValue(null)!).Install();
    }
}
