namespace Interpreter.Binding;

/// <summary>
/// Makes a static partial class a native Python module. The README in the folder above is the guide; in short:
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
///     public void Dispose() { ... }                                      // runs when the last script reference goes
/// }
/// </code>
/// A module's own method "__init__" runs at the first import, with the module as its argument.
/// <see cref="Runtime.NativeModules"/> finds the modules of an assembly and makes them importable before the start.
/// </summary>
/// <param name="name">
/// The name that scripts import. With dots it is a sub-module: "dido.asio.tcp" comes with "dido" and can be imported by itself.
/// </param>
[AttributeUsage(AttributeTargets.Class)]
public sealed class PyModuleAttribute(string name) : Attribute
{
    public string Name { get; } = name;
    public string? Doc { get; init; }

    /// <summary>How members of the module and of its types are named where <see cref="PyAttribute"/> gives no name.</summary>
    public PyNaming Naming { get; init; }

    /// <summary>Lets threads that scripts have started call the functions. They then hold the interpreter lock.</summary>
    public bool AnyThread { get; init; }
}

/// <summary>What a C# name becomes in scripts unless one is given. Types and enum members always keep theirs.</summary>
public enum PyNaming
{
    /// <summary>Methods and constants keep their names; properties, fields and parameters become snake_case.</summary>
    MethodsAsWritten,

    /// <summary>Everything becomes snake_case.</summary>
    SnakeCase,
}
