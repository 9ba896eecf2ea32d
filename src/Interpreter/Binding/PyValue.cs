using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// An owned Python value that is passed to a script as an argument, item or result. Primitive values, handles and exported
/// objects are converted implicitly. The receiver takes ownership of the value, so each value must be passed on exactly
/// once.
/// <code>
/// PyValue list = PyValue.List();
/// foreach (Unit unit in units)
///     list.Add(PyValue.Dict(("id", unit.Id), ("name", unit.Name)));
/// return list;
/// </code>
/// </summary>
public readonly struct PyValue
{
    internal readonly nint Pointer;

    PyValue(nint pointer) => Pointer = pointer;

    /// <summary>Gets whether this is the default value, which contains no Python object.</summary>
    public bool IsNull => Pointer == 0;

    public static PyValue None => new(Builtins.None.Own().Pointer);

    /// <summary>Converts a value of any type that has a converter, such as a list or an enum.</summary>
    public static PyValue Of<T>(T value) => new(PyConvert<T>.Write(value).Pointer);

    /// <summary>Creates a dict with entries in the given order.</summary>
    public static PyValue Dict(params ReadOnlySpan<(string Key, PyValue Value)> entries)
    {
        NewRef dict = PyError.Check(CPython.PyDict_New());
        foreach (var (key, value) in entries)
        {
            PyError.Check(CPython.PyDict_SetItem(dict.Borrow(), PyNames.Intern(key), new(value.Pointer)));
            CPython.Release(value.Pointer);
        }
        return Of(dict);
    }

    public static PyValue Tuple(params ReadOnlySpan<PyValue> items)
    {
        NewRef tuple = PyError.Check(CPython.PyTuple_New(items.Length));
        for (int i = 0; i < items.Length; i++)
            PyError.Check(CPython.PyTuple_SetItem(tuple.Borrow(), i, items[i].Detach().Steal()));
        return Of(tuple);
    }

    /// <summary>Creates an empty list. Add items with <see cref="Add"/>.</summary>
    public static PyValue List() => Of(PyError.Check(CPython.PyList_New(0)));

    /// <summary>Appends an item to the list.</summary>
    public void Add(PyValue item)
    {
        PyError.Check(CPython.PyList_Append(new(Pointer), new(item.Pointer)));
        CPython.Release(item.Pointer);
    }

    /// <summary>Transfers the ownership of the reference to the caller.</summary>
    public NewRef Detach() => new(Pointer);

    /// <summary>Creates a value that takes ownership of a reference.</summary>
    public static PyValue Of(NewRef value) => new(value.Pointer);

    public static implicit operator PyValue(bool value) => Of(ToPython.Value(value));

    public static implicit operator PyValue(int value) => Of(ToPython.Value(value));

    public static implicit operator PyValue(long value) => Of(ToPython.Value(value));

    public static implicit operator PyValue(ulong value) => Of(ToPython.Value(value));

    public static implicit operator PyValue(double value) => Of(ToPython.Value(value));

    public static implicit operator PyValue(string? value) => Of(ToPython.Value(value));

    public static implicit operator PyValue(byte[]? value) => Of(ToPython.Value(value));

    public static implicit operator PyValue(ReadOnlySpan<byte> value) => Of(ToPython.Value(value));

    public static implicit operator PyValue(PyObject? value) => Of(ToPython.Value(value));

    public static implicit operator PyValue(BorrowedRef value) => Of(value.Own());
}
