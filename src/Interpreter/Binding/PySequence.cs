using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Items of a list or tuple, without copying it.</summary>
public static class PySequence
{
    public static bool Is(BorrowedRef value) => Kinds.Is(value, TypeFlags.ListSubclass | TypeFlags.TupleSubclass);

    public static nint Count(BorrowedRef sequence) =>
        Kinds.Is(sequence, TypeFlags.ListSubclass) ? CPython.PyList_Size(sequence) : CPython.PyTuple_Size(sequence);

    public static BorrowedRef Item(BorrowedRef sequence, nint index)
    {
        BorrowedRef item = Kinds.Is(sequence, TypeFlags.ListSubclass)
            ? CPython.PyList_GetItem(sequence, index)
            : CPython.PyTuple_GetItem(sequence, index);
        return item.IsNull ? throw PyError.TakePending() : item;
    }
}

/// <summary>
/// The entries of a dict, in its order: <c>foreach (var (key, value) in new PyEntries(dict))</c>. The dict must not change
/// meanwhile.
/// </summary>
public unsafe ref struct PyEntries(BorrowedRef dict)
{
    nint position;
    BorrowedRef key;
    BorrowedRef value;

    public readonly PyEntries GetEnumerator() => this;

    public readonly (BorrowedRef Key, BorrowedRef Value) Current => (key, value);

    public bool MoveNext()
    {
        fixed (nint* at = &position)
        fixed (BorrowedRef* keyAt = &key)
        fixed (BorrowedRef* valueAt = &value)
            return CPython.PyDict_Next(dict, at, keyAt, valueAt) != 0;
    }
}
