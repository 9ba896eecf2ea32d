namespace Interpreter.Binding;

/// <summary>
/// Exports a static partial class as a native Python module. The README of this project has the details. Example:
/// <code>
/// [PyModule("greeter", Doc = "Greets people.")]
/// public static partial class GreeterModule
/// {
///     [Py] public const int Limit = 3;
///
///     [Py("greet", Doc = "Returns a greeting.")]
///     public static string Greet(string name, int times = 1) => ...;      // greet("Ann", times=2)
/// }
///
/// [PyType("greeter.Door")]
/// public sealed partial class Door : IDisposable
/// {
///     [Py] public Door(int width) { ... }                                // Door(width=3); scripts may inherit from it
///     [Py] public bool IsOpen { get; set; }                              // door.is_open
///     [Py("open")] public void Open(PyFunction? whenDone = null) { ... }
///     [Py("__len__")] int Width => width;
///     public void Dispose() { ... }                                      // called when the last script reference is released
/// }
/// </code>
/// If the class has a method "__init__", it is called at the first import with the module object.
/// <see cref="Runtime.NativeModules"/> registers all modules of an assembly before the interpreter starts.
/// </summary>
/// <param name="name">
/// The name of the module in scripts. A name with dots is a submodule: "dido.asio.tcp" is created with "dido" and can be imported
/// separately.
/// </param>
[AttributeUsage(AttributeTargets.Class)]
public sealed class PyModuleAttribute(string name) : Attribute
{
    public string Name { get; } = name;
    public string? Doc { get; init; }

    /// <summary>Gets how members without an explicit name in <see cref="PyAttribute"/> are named in scripts.</summary>
    public PyNaming Naming { get; init; }

    /// <summary>
    /// Gets whether the functions can be called on any thread instead of only on the main thread. The calling thread holds the
    /// interpreter lock.
    /// </summary>
    public bool AnyThread { get; init; }
}

/// <summary>Specifies how C# names are converted to Python names. Types and enum members always keep their names.</summary>
public enum PyNaming
{
    /// <summary>Methods and constants keep their names; properties, fields and parameters are converted to snake_case.</summary>
    MethodsAsWritten,

    /// <summary>All names are converted to snake_case.</summary>
    SnakeCase,
}
