namespace Interpreter.Binding;

/// <summary>
/// Keeps an object of a marked class from ending, beside the scripts that hold it: a server its connections, a manager its
/// timers. A plain C# reference does not: the object ends with its last Python reference, and this is one.
/// </summary>
public sealed class PyHold<T>(T value) : PyObject(PyInstances.ToPython(value))
    where T : class, IPyInstance
{
    public T Value { get; } = value;
}

/// <summary>A reference from C# that keeps nothing alive and reads null from the moment the object has ended.</summary>
public readonly struct PyWeak<T>(T? target)
    where T : class, IPyInstance
{
    public T? Target => target is { PyLink.Ended: false } ? target : null;
}
