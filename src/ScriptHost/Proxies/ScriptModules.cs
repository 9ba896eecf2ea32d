using System.Reflection;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Lists the exported classes of a project and of the projects that it references, and the members that could not be exported.
/// The binding generator adds the attribute.
/// </summary>
[AttributeUsage(AttributeTargets.Assembly)]
public sealed class ScriptBindingsAttribute(string classes, string leftOut) : Attribute
{
    /// <summary>Gets the full names of the classes, one per line.</summary>
    public string Classes { get; } = classes;

    /// <summary>Gets the members that could not be exported, one per line, each with the reason.</summary>
    public string LeftOut { get; } = leftOut;
}

/// <summary>
/// The modules from which scripts import the exported classes. There is one module per namespace. The Python type of a class is
/// created on first use, so that the start is fast. Nested classes are in the same module as their outer class.
/// </summary>
public static class ScriptModules
{
    /// <summary>The name of the module for classes without a namespace.</summary>
    const string NoNamespace = "ZAZ";

    static readonly Dictionary<string, Assembly> published = [];
    static readonly Dictionary<Type, ProxyClass?> known = [];
    static int run;

    /// <summary>Makes the exported classes of a project importable. Call this after each start of the interpreter.</summary>
    public static void Publish(Assembly bindings)
    {
        if (run != InterpreterRun.Number)
        {
            run = InterpreterRun.Number;
            PyDocumentation.Extend(Summaries.Find);
            // Remove the objects of the previous interpreter.
            Proxies.Clear();
            ProxyClass.Clear();
            PyDelegateMgr.Clear();
        }
        string[] classes = bindings.GetCustomAttribute<ScriptBindingsAttribute>()!.Classes.Split('\n');
        foreach (string name in classes)
            published[name] = bindings;
        known.Clear();
        // Create parent modules before their children.
        foreach (var module in classes.GroupBy(ModuleOf).OrderBy(module => module.Key, StringComparer.Ordinal))
            Fill(Open(module.Key), module.Key, [.. module]);
    }

    /// <summary>
    /// Returns the exported class of a C# type or of its nearest exported base class, or null if there is none.
    /// </summary>
    internal static ProxyClass? Find(Type type)
    {
        if (known.TryGetValue(type, out ProxyClass? found))
            return found;
        for (Type? level = type; level is not null && found is null; level = level.BaseType)
            found = Find(level.Namespace is null ? level.Name : $"{level.Namespace}.{level.Name}");
        known.Add(type, found);
        return found;
    }

    static ProxyClass? Find(string name) =>
        published.TryGetValue(name, out Assembly? bindings)
            ? (ProxyClass)bindings.GetType("ScriptApi.Py_" + name.Replace('.', '_'))!.GetField("Class")!.GetValue(null)!
            : null;

    static string ModuleOf(string name) => name.LastIndexOf('.') is > 0 and var dot ? name[..dot] : NoNamespace;

    /// <summary>
    /// Returns the module with the given name. If it does not exist, it is created and added to its parent module.
    /// </summary>
    static unsafe BorrowedRef Open(string name)
    {
        fixed (byte* text = System.Text.Encoding.UTF8.GetBytes(name + '\0'))
        {
            BorrowedRef module = CPython.PyImport_AddModule(text);
            if (module.IsNull)
                throw PyError.TakePending();
            if (name.LastIndexOf('.') is > 0 and var dot)
                PyModule.Set(Open(name[..dot]), name[(dot + 1)..], module);
            return module;
        }
    }

    static void Fill(BorrowedRef module, string moduleName, string[] classes)
    {
        string[] names = [.. classes.Select(name => name[(name.LastIndexOf('.') + 1)..])];
        PyModule.Set(module, "__all__", PyValue.Of(names).Take());
        PyModule.Set(module, "__dir__", PyClosure.Of(() => names).Take());
        PyModule.Set(module, "__getattr__", PyClosure.Of<string, PyObject>(FindType).Take());

        PyObject FindType(string name)
        {
            string prefix = moduleName == NoNamespace ? "" : moduleName + ".";
            ProxyClass type =
                Find(prefix + name) ?? throw PyError.Of("AttributeError", $"module '{moduleName}' has no attribute '{name}'");
            var handle = new PyObject(type.PyType);
            using var owner = PyObject.Import(moduleName);
            owner.Set(name, handle);
            return handle;
        }
    }
}
