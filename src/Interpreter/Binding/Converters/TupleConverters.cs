using Interpreter.CApi;

namespace Interpreter.Binding;

sealed class PairConverter<T1, T2> : PyConverter<(T1, T2)>
{
    public override bool Fits(BorrowedRef value, bool exact) =>
        PyTuple.Is(value, 2) && PyTuple.Fits<T1>(value, 0, exact) && PyTuple.Fits<T2>(value, 1, exact);

    public override (T1, T2) Read(BorrowedRef value)
    {
        PyTuple.Expect(value, 2);
        return (PyTuple.Read<T1>(value, 0), PyTuple.Read<T2>(value, 1));
    }

    public override NewRef Write((T1, T2) value)
    {
        NewRef tuple = PyError.Check(CPython.PyTuple_New(2));
        PyTuple.Set(tuple, 0, value.Item1);
        PyTuple.Set(tuple, 1, value.Item2);
        return tuple;
    }
}

sealed class TripleConverter<T1, T2, T3> : PyConverter<(T1, T2, T3)>
{
    public override bool Fits(BorrowedRef value, bool exact) =>
        PyTuple.Is(value, 3)
        && PyTuple.Fits<T1>(value, 0, exact)
        && PyTuple.Fits<T2>(value, 1, exact)
        && PyTuple.Fits<T3>(value, 2, exact);

    public override (T1, T2, T3) Read(BorrowedRef value)
    {
        PyTuple.Expect(value, 3);
        return (PyTuple.Read<T1>(value, 0), PyTuple.Read<T2>(value, 1), PyTuple.Read<T3>(value, 2));
    }

    public override NewRef Write((T1, T2, T3) value)
    {
        NewRef tuple = PyError.Check(CPython.PyTuple_New(3));
        PyTuple.Set(tuple, 0, value.Item1);
        PyTuple.Set(tuple, 1, value.Item2);
        PyTuple.Set(tuple, 2, value.Item3);
        return tuple;
    }
}

/// <summary>Reads and writes the items of tuples with their types.</summary>
static class PyTuple
{
    public static bool Is(BorrowedRef value, int length) =>
        Kinds.Is(value, TypeFlags.TupleSubclass) && CPython.PyTuple_Size(value) == length;

    public static void Expect(BorrowedRef value, int length)
    {
        if (!Is(value, length))
            throw new PyMisfit(value, $"a tuple of {length} items");
    }

    public static bool Fits<T>(BorrowedRef tuple, int index, bool exact) =>
        PyConvert<T>.Fits(CPython.PyTuple_GetItem(tuple, index), exact);

    public static T Read<T>(BorrowedRef tuple, int index) => PyConvert<T>.Read(CPython.PyTuple_GetItem(tuple, index));

    /// <summary>Sets an item of a new tuple. Releases the tuple if the item cannot be converted.</summary>
    public static void Set<T>(NewRef tuple, int index, T item)
    {
        try
        {
            CPython.PyTuple_SetItem(tuple.Borrow(), index, PyConvert<T>.Write(item).Steal());
        }
        catch
        {
            tuple.Dispose();
            throw;
        }
    }
}
