using System.Reflection;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>
/// Lists the exported classes of a project and of the projects that it references, and the members that could not be exported.
/// The binding generator adds the attribute.
/// </summary>
[AttributeUsage(AttributeTargets.Assembly)]
public sealed class ScriptBindingsAttribute(string classes, string omittedMembers) : Attribute
{
    /// <summary>Gets the full names of the classes, one per line.</summary>
    public string Classes { get; } = classes;

    /// <summary>Gets the members that could not be exported, one per line, each with the reason.</summary>
    public string OmittedMembers { get; } = omittedMembers;
}

/// <summary>
/// The modules from which scripts import the exported classes. There is one module per namespace. The Python type of a class is
/// created on first use, so that the start is fast. Nested classes are in the same module as their outer class.
/// </summary>
public static class ScriptModules
{
    /// <summary>The name of the module for classes without a namespace.</summary>
    const string NoNamespace = "ZAZ";

    static readonly Dictionary<string, Assembly> bindingsByName = [];
    static readonly Dictionary<Type, ProxyClass?> classCache = [];
    static int sessionId;

    /// <summary>Makes the exported classes of a project importable. Call this after each start of the interpreter.</summary>
    public static void Publish(Assembly bindings)
    {
        if (sessionId != InterpreterSession.CurrentId)
        {
            sessionId = InterpreterSession.CurrentId;
            PyDocumentation.Extend(Summaries.Find);
            // Remove the objects of the previous interpreter.
            Proxies.Clear();
            ProxyClass.Clear();
            PyDelegateMgr.Clear();
        }
        string[] classes = bindings.GetCustomAttribute<ScriptBindingsAttribute>()!.Classes.Split('\n');
        foreach (string name in classes)
            bindingsByName[name] = bindings;
        classCache.Clear();
        // Create parent modules before their children.
        foreach (var module in classes.GroupBy(GetModuleName).OrderBy(module => module.Key, StringComparer.Ordinal))
            AddClasses(GetOrCreateModule(module.Key), module.Key, [.. module]);
    }

    /// <summary>
    /// Returns the exported class of a C# type or of its nearest exported base class, or null if there is none.
    /// </summary>
    internal static ProxyClass? Find(Type type)
    {
        if (classCache.TryGetValue(type, out ProxyClass? proxyClass))
            return proxyClass;
        for (Type? current = type; current is not null && proxyClass is null; current = current.BaseType)
            proxyClass = Find(current.Namespace is null ? current.Name : $"{current.Namespace}.{current.Name}");
        classCache.Add(type, proxyClass);
        return proxyClass;
    }

    static ProxyClass? Find(string name) =>
        bindingsByName.TryGetValue(name, out Assembly? bindings)
            ? (ProxyClass)bindings.GetType("ScriptApi.Py_" + name.Replace('.', '_'))!.GetField("Class")!.GetValue(null)!
            : null;

    static string GetModuleName(string name) => name.LastIndexOf('.') is > 0 and var dot ? name[..dot] : NoNamespace;

    /// <summary>
    /// Returns the module with the given name. If it does not exist, it is created and added to its parent module.
    /// </summary>
    static unsafe BorrowedRef GetOrCreateModule(string name)
    {
        fixed (byte* utf8 = System.Text.Encoding.UTF8.GetBytes(name + '\0'))
        {
            BorrowedRef module = CPython.PyImport_AddModule(utf8);
            if (module.IsNull)
                throw PyError.TakePending();
            if (name.LastIndexOf('.') is > 0 and var dot)
                PyModule.Set(GetOrCreateModule(name[..dot]), name[(dot + 1)..], module);
            return module;
        }
    }

    static void AddClasses(BorrowedRef module, string moduleName, string[] classes)
    {
        string[] names = [.. classes.Select(name => name[(name.LastIndexOf('.') + 1)..])];
        PyModule.Set(module, "__all__", PyValue.Of(names).Detach());
        PyModule.Set(module, "__dir__", PyClosure.Of(() => names).Detach());
        PyModule.Set(module, "__getattr__", PyClosure.Of<string, PyObject>(FindType).Detach());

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
