namespace Interpreter.Binding;

/// <summary>
/// Keeps an exported object alive when no script references it, for example the connections of a server. A normal C# reference
/// does not do this: an exported object ends with its last Python reference.
/// </summary>
public sealed class PyStrongRef<T>(T value) : PyObject(PyInstances.ToPython(value))
    where T : class, IPyInstance
{
    public T Value { get; } = value;
}

/// <summary>
/// A reference to an exported object that does not keep the object alive. <see cref="Target"/> is null as soon as the object has
/// ended.
/// </summary>
public readonly struct PyWeakRef<T>(T? target)
    where T : class, IPyInstance
{
    public T? Target => target is { PyLink.HasEnded: false } ? target : null;
}
