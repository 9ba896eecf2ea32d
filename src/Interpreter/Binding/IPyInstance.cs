namespace Interpreter.Binding;

/// <summary>
/// A C# object that scripts can hold. The binding generator implements it for every class with a <see
/// cref="PyTypeAttribute"/>.
/// </summary>
public interface IPyInstance
{
    PyClass PyClass { get; }

    ref PyLink PyLink { get; }
}

/// <summary>
/// An object that is of no use without another one, as a connection without its event loop: scripts that hold it keep that one
/// alive, too.
/// </summary>
public interface IPyPart
{
    IPyInstance Whole { get; }
}

/// <summary>What a C# object knows of the Python object that holds it.</summary>
public struct PyLink
{
    /// <summary>The Python object, without a reference of its own; 0 while there is none.</summary>
    internal nint Holder;

    /// <summary>The interpreter run that the holder belongs to.</summary>
    internal int Run;

    /// <summary>The Python object of an <see cref="IPyPart"/>'s whole, with a reference of its own; 0 for other objects.</summary>
    internal nint Whole;

    /// <summary>The last Python reference has gone: the object is over, whoever in C# still points to it.</summary>
    public bool Ended { get; internal set; }
}

/// <summary>Implemented by the binding generator for each C# type with a <see cref="PyTypeAttribute"/>.</summary>
public interface IPyDeclared
{
    static abstract PyClass Declaration { get; }
}
