namespace Interpreter.Binding;

/// <summary>
/// A C# object that scripts can reference. The binding generator implements this interface for each class with a
/// <see cref="PyTypeAttribute"/>.
/// </summary>
public interface IPyInstance
{
    PyClass PyClass { get; }

    ref PyLink PyLink { get; }
}

/// <summary>
/// An exported object that depends on another one, as a connection depends on its event loop. While scripts reference the
/// object, its <see cref="Owner"/> stays alive.
/// </summary>
public interface IPyDependent
{
    IPyInstance Owner { get; }
}

/// <summary>The link from a C# object to its Python object.</summary>
public struct PyLink
{
    /// <summary>A borrowed pointer to the Python object, or 0 if there is none.</summary>
    internal nint PythonObject;

    /// <summary>The ID of the interpreter session to which the Python object belongs.</summary>
    internal int SessionId;

    /// <summary>An owned reference to the Python object of <see cref="IPyDependent.Owner"/>, or 0.</summary>
    internal nint OwnerReference;

    /// <summary>
    /// Gets whether the Python object has ended, because its last reference was released or the interpreter has stopped. If the
    /// C# object was disposed as a result, it must not be used any more.
    /// </summary>
    public bool HasEnded { get; internal set; }
}

/// <summary>
/// A C# type that declares its Python type. The binding generator implements this interface for classes and structs with a
/// <see cref="PyTypeAttribute"/>.
/// </summary>
public interface IPyDeclared
{
    static abstract PyClass Declaration { get; }
}
