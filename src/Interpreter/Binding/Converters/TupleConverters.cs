/*
 * Converts value tuples of two or three items to and from Python tuples of the same length, each
 * item with PyConvert of its own type. Matches and Read check the length first, because only then
 * do the item indexes exist. Write creates a tuple with empty slots and fills them all before
 * returning it. If an item fails, PyTuple.SetItem releases the tuple, so the converters need no
 * cleanup of their own.
 */
using Interpreter.CApi;

namespace Interpreter.Binding;

sealed class PairConverter<T1, T2> : PyConverter<(T1, T2)>
{
    /// <summary>
    /// The tests stop at the first failure, so (1, 'a', 2) is rejected by its length before an item
    /// is looked at.
    /// </summary>
    public override bool Matches(BorrowedRef value, bool exact) =>
        PyTuple.HasLength(value, 2) && PyTuple.ItemMatches<T1>(value, 0, exact) && PyTuple.ItemMatches<T2>(value, 1, exact);

    public override (T1, T2) Read(BorrowedRef value)
    {
        PyTuple.CheckLength(value, 2);
        return (PyTuple.ReadItem<T1>(value, 0), PyTuple.ReadItem<T2>(value, 1));
    }

    public override NewRef Write((T1, T2) value)
    {
        NewRef tuple = PyError.Check(CPython.PyTuple_New(2));
        PyTuple.SetItem(tuple, 0, value.Item1);
        PyTuple.SetItem(tuple, 1, value.Item2);
        return tuple;
    }
}

sealed class TripleConverter<T1, T2, T3> : PyConverter<(T1, T2, T3)>
{
    public override bool Matches(BorrowedRef value, bool exact) =>
        PyTuple.HasLength(value, 3)
        && PyTuple.ItemMatches<T1>(value, 0, exact)
        && PyTuple.ItemMatches<T2>(value, 1, exact)
        && PyTuple.ItemMatches<T3>(value, 2, exact);

    public override (T1, T2, T3) Read(BorrowedRef value)
    {
        PyTuple.CheckLength(value, 3);
        return (PyTuple.ReadItem<T1>(value, 0), PyTuple.ReadItem<T2>(value, 1), PyTuple.ReadItem<T3>(value, 2));
    }

    public override NewRef Write((T1, T2, T3) value)
    {
        NewRef tuple = PyError.Check(CPython.PyTuple_New(3));
        PyTuple.SetItem(tuple, 0, value.Item1);
        PyTuple.SetItem(tuple, 1, value.Item2);
        PyTuple.SetItem(tuple, 2, value.Item3);
        return tuple;
    }
}

/// <summary>Checks, reads and sets the items of Python tuples.</summary>
static class PyTuple
{
    /// <summary>
    /// The type is tested first, since PyTuple_Size sets a Python error for other objects.
    /// Subclasses such as named tuples are accepted.
    /// </summary>
    public static bool HasLength(BorrowedRef value, int length) =>
        TypeChecks.Is(value, TypeFlags.TupleSubclass) && CPython.PyTuple_Size(value) == length;

    public static void CheckLength(BorrowedRef value, int length)
    {
        if (!HasLength(value, length))
            throw new PyTypeMismatchException(value, $"a tuple of {length} items");
    }

    /// <summary>
    /// PyTuple_GetItem returns a borrowed reference, so there is nothing to release here.
    /// </summary>
    public static bool ItemMatches<T>(BorrowedRef tuple, int index, bool exact) =>
        PyConvert<T>.Matches(CPython.PyTuple_GetItem(tuple, index), exact);

    public static T ReadItem<T>(BorrowedRef tuple, int index) => PyConvert<T>.Read(CPython.PyTuple_GetItem(tuple, index));

    /// <summary>Sets an item of a new tuple. Releases the tuple if the item cannot be converted.</summary>
    public static void SetItem<T>(NewRef tuple, int index, T item)
    {
        try
        {
            // PyTuple_SetItem takes over the reference, hence Steal. The tuple releases the item
            // when it is freed.
            CPython.PyTuple_SetItem(tuple.Borrow(), index, PyConvert<T>.Write(item).Steal());
        }
        catch
        {
            // This also releases the items set before. The caller must not use or release the
            // tuple after the exception.
            tuple.Dispose();
            throw;
        }
    }
}
