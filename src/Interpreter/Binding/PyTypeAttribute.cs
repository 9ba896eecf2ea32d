namespace Interpreter.Binding;

/// <summary>
/// Makes a C# type a Python type and puts it into the module that its name begins with. Scripts see the members marked with
/// <see cref="PyAttribute"/>.
/// <list type="bullet">
/// <item>A partial class: the Python object holds the C# object, and the same C# object is always the same Python object. It
/// ends, with <see cref="IDisposable.Dispose"/>, when the last Python reference goes. A marked base class is the Python
/// base.</item>
/// <item>A partial struct without references: its fields lie in the Python object itself; passing it to C# copies it, and
/// methods that change it change the script's object.</item>
/// <item>An enum: a type whose members are its attributes.</item>
/// <item>An exception class: a Python exception, in both directions.</item>
/// </list>
/// </summary>
/// <param name="name">Module and type name: "greeter.Door".</param>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Struct | AttributeTargets.Enum)]
public sealed class PyTypeAttribute(string name) : Attribute
{
    public string Name { get; } = name;
    public string? Doc { get; init; }

    /// <summary>
    /// The <see cref="PyAttribute.Misfit"/> of all methods that give none of their own; {method} stands for the method's name.
    /// </summary>
    public string? Misfit { get; init; }

    /// <summary>
    /// Makes the C# object, by its constructor without parameters, already when Python makes the instance: <c>__init__</c>
    /// then does nothing and accepts anything, and script classes need not call it.
    /// </summary>
    public bool MadeByNew { get; init; }

    /// <summary>
    /// A metaclass of this type: a static class with its own <see cref="PyTypeAttribute"/>, whose methods receive the class
    /// that they are called on as a <see cref="CApi.BorrowedRef"/>. Its "__init__" runs for every class that scripts derive.
    /// </summary>
    public Type? Metaclass { get; init; }

    /// <summary>Lets threads that scripts have started use the type. They then hold the interpreter lock.</summary>
    public bool AnyThread { get; init; }
}
