using Interpreter.CApi;

namespace Interpreter.Runtime;

// Tuples, lists and dictionaries. After a failure in the interpreter, its error is pending.
public static unsafe partial class VAzaviz
{
    /// <summary>Returns the number of items, or -1 for a null reference.</summary>
    public static nint PyTuple_GetSize(BorrowedRef tuple) => IsNull(tuple) ? -1 : CPython.PyTuple_Size(tuple);

    public static nint PyList_GetSize(BorrowedRef list) => IsNull(list) ? -1 : CPython.PyList_Size(list);

    /// <summary>Sets an item of a new tuple. Returns 0, or -1 if it fails. Always takes ownership of the item.</summary>
    public static int PyTuple_SetItem(BorrowedRef tuple, nint index, StolenRef item)
    {
        if (!IsNull(tuple) && !IsNull(new(item.Pointer)))
            return CPython.PyTuple_SetItem(tuple, index, item);
        Release(item);
        return -1;
    }

    /// <inheritdoc cref="PyTuple_SetItem"/>
    public static int PyList_SetItem(BorrowedRef list, nint index, StolenRef item)
    {
        if (!IsNull(list) && !IsNull(new(item.Pointer)))
            return CPython.PyList_SetItem(list, index, item);
        Release(item);
        return -1;
    }

    public static BorrowedRef PyTuple_GetItem(BorrowedRef tuple, nint index) =>
        IsNull(tuple) ? default : CPython.PyTuple_GetItem(tuple, index);

    public static BorrowedRef PyList_GetItem(BorrowedRef list, nint index) =>
        IsNull(list) ? default : CPython.PyList_GetItem(list, index);

    public static int PyDict_SetItem(BorrowedRef dict, BorrowedRef key, BorrowedRef value) =>
        IsNull(dict) || IsNull(key) || IsNull(value) ? -1 : CPython.PyDict_SetItem(dict, key, value);

    /// <summary>Returns a value, or null without a pending error if the key does not exist.</summary>
    public static BorrowedRef PyDict_GetItem(BorrowedRef dict, BorrowedRef key)
    {
        if (IsNull(dict) || IsNull(key))
            return default;
        BorrowedRef value = CPython.PyDict_GetItemWithError(dict, key);
        if (value.IsNull)
            CPython.PyErr_Clear();
        return value;
    }

    /// <summary>Returns a new list of (key, value) pairs.</summary>
    public static NewRef PyDict_Items(BorrowedRef dict) => IsNull(dict) ? default : CPython.PyDict_Items(dict);

    public static NewRef PyDict_Keys(BorrowedRef dict) => IsNull(dict) ? default : CPython.PyDict_Keys(dict);

    public static NewRef PyDict_Values(BorrowedRef dict) => IsNull(dict) ? default : CPython.PyDict_Values(dict);

    static void Release(StolenRef item)
    {
        if (item.Pointer != 0)
            CPython.Release(item.Pointer);
    }
}
