using System.Reflection;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Written by the binding generator: the exported classes of a project and of the projects that it uses, and what it had to
/// leave out.
/// </summary>
[AttributeUsage(AttributeTargets.Assembly)]
public sealed class ScriptBindingsAttribute(string classes, string leftOut) : Attribute
{
    /// <summary>Full names, one a line.</summary>
    public string Classes { get; } = classes;

    /// <summary>Members that cannot cross, one a line, with the reason.</summary>
    public string LeftOut { get; } = leftOut;
}

/// <summary>
/// The modules from which scripts import the exported classes, one for each namespace. A class gets its Python type when it is
/// first needed, so that start-up costs next to nothing however many there are. A class inside another one stands beside it.
/// </summary>
public static class ScriptModules
{
    /// <summary>The module of classes without a namespace.</summary>
    const string NoNamespace = "ZAZ";

    static readonly Dictionary<string, Assembly> published = [];
    static readonly Dictionary<Type, ProxyClass?> known = [];
    static int run;

    /// <summary>
    /// Makes the classes importable that a project's generated bindings describe. Call it after each start of the interpreter.
    /// </summary>
    public static void Publish(Assembly bindings)
    {
        if (run != InterpreterRun.Number)
        {
            // What an earlier interpreter held is gone.
            run = InterpreterRun.Number;
            Proxies.Clear();
            ProxyClass.Clear();
            PyDelegateMgr.Clear();
        }
        string[] classes = bindings.GetCustomAttribute<ScriptBindingsAttribute>()!.Classes.Split('\n');
        foreach (string name in classes)
            published[name] = bindings;
        known.Clear();
        // A parent comes before its children.
        foreach (var module in classes.GroupBy(ModuleOf).OrderBy(module => module.Key, StringComparer.Ordinal))
            Fill(Open(module.Key), module.Key, [.. module]);
    }

    /// <summary>The exported class of a C# type, or the nearest one that it derives from.</summary>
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

    /// <summary>A module, made if there is none, and known to its parent under the last part of its name.</summary>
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
