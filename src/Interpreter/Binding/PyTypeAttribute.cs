namespace Interpreter.Binding;

/// <summary>
/// Exports a C# type as a Python type. Scripts can use the members that have a
/// <see cref="PyAttribute"/>.
/// <list type="bullet">
/// <item>A partial class: the Python object wraps the C# object, and each C# object has only one Python object. The object
/// is disposed when the last Python reference is released. If the base class has the attribute too, it becomes the Python
/// base class.</item>
/// <item>A partial struct without references: the Python object contains the fields. Passing the value to C# copies it, and
/// methods can modify the script's object.</item>
/// <item>An enum: a type with the members as attributes.</item>
/// <item>An exception class: a Python exception that both C# and scripts can raise and catch.</item>
/// </list>
/// </summary>
/// <param name="name">The name of the module and the type in scripts, such as "greeter.Door".</param>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Struct | AttributeTargets.Enum)]
public sealed class PyTypeAttribute(string name) : Attribute
{
    public string Name { get; } = name;
    public string? Doc { get; init; }

    /// <summary>
    /// Gets the default <see cref="PyAttribute.MismatchMessage"/> for the methods of the type. {method} is replaced by the
    /// method name. The methods then accept no keyword arguments.
    /// </summary>
    public string? MismatchMessage { get; init; }

    /// <summary>
    /// Gets whether <c>__new__</c> already creates the C# object, with its parameterless constructor. <c>__init__</c> then
    /// accepts any arguments and does nothing, and derived script classes do not have to call it.
    /// </summary>
    public bool CreatedByNew { get; init; }

    /// <summary>
    /// Gets the metaclass: a static class with its own <see cref="PyTypeAttribute"/>. Its methods receive the class on which
    /// they are called as a <see cref="CApi.BorrowedRef"/>. Its "__init__" is called for the exported type and for each class
    /// that scripts derive.
    /// </summary>
    public Type? Metaclass { get; init; }

    /// <summary>
    /// Gets whether the type can be used on any thread instead of only on the main thread. The calling thread holds the
    /// interpreter lock.
    /// </summary>
    public bool AnyThread { get; init; }
}
