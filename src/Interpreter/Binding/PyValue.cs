using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// An argument on its way into a script function. Plain values, handles and objects of marked classes turn into one by
/// themselves; the call takes it over, so it is made in the argument list and nowhere else.
/// </summary>
public readonly struct PyValue
{
    internal readonly nint Pointer;

    PyValue(nint pointer) => Pointer = pointer;

    public static PyValue None => new(Known.None.Own().Pointer);

    /// <summary>Any type that has a converter, such as a list or an enum.</summary>
    public static PyValue Of<T>(T value) => new(PyConvert<T>.Write(value).Pointer);

    /// <summary>Takes over a reference.</summary>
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
