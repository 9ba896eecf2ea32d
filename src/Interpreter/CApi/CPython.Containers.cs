using System.Runtime.InteropServices;

namespace Interpreter.CApi;

// The C API for tuples, lists and dictionaries. PyTuple_SetItem and PyList_SetItem take ownership of the item.
public static unsafe partial class CPython
{
    [DllImport(Library)]
    public static extern NewRef PyTuple_New(nint length);

    [DllImport(Library)]
    public static extern int PyTuple_SetItem(BorrowedRef tuple, nint index, StolenRef item);

    [DllImport(Library)]
    public static extern BorrowedRef PyTuple_GetItem(BorrowedRef tuple, nint index);

    [DllImport(Library), SuppressGCTransition]
    public static extern nint PyTuple_Size(BorrowedRef tuple);

    [DllImport(Library)]
    public static extern NewRef PyList_New(nint length);

    [DllImport(Library)]
    public static extern int PyList_SetItem(BorrowedRef list, nint index, StolenRef item);

    [DllImport(Library)]
    public static extern BorrowedRef PyList_GetItem(BorrowedRef list, nint index);

    [DllImport(Library), SuppressGCTransition]
    public static extern nint PyList_Size(BorrowedRef list);

    [DllImport(Library)]
    public static extern int PyList_Append(BorrowedRef list, BorrowedRef item);

    [DllImport(Library)]
    public static extern int PyList_Insert(BorrowedRef list, nint index, BorrowedRef item);

    [DllImport(Library)]
    public static extern NewRef PyDict_New();

    [DllImport(Library)]
    public static extern int PyDict_SetItem(BorrowedRef dict, BorrowedRef key, BorrowedRef value);

    [DllImport(Library)]
    public static extern int PyDict_SetItemString(BorrowedRef dict, byte* key, BorrowedRef value);

    /// <summary>Returns a value, or null without a pending error if the key does not exist.</summary>
    [DllImport(Library)]
    public static extern BorrowedRef PyDict_GetItemWithError(BorrowedRef dict, BorrowedRef key);

    [DllImport(Library)]
    public static extern BorrowedRef PyDict_GetItemString(BorrowedRef dict, byte* key);

    [DllImport(Library)]
    public static extern int PyDict_DelItem(BorrowedRef dict, BorrowedRef key);

    [DllImport(Library)]
    public static extern void PyDict_Clear(BorrowedRef dict);

    [DllImport(Library), SuppressGCTransition]
    public static extern nint PyDict_Size(BorrowedRef dict);

    /// <summary>
    /// Reads the next entry of a dictionary and advances <paramref name="position"/>, which starts at 0. Returns 0 at the end.
    /// The dictionary must not change during the enumeration.
    /// </summary>
    [DllImport(Library), SuppressGCTransition]
    public static extern int PyDict_Next(BorrowedRef dict, nint* position, BorrowedRef* key, BorrowedRef* value);

    [DllImport(Library)]
    public static extern NewRef PyDict_Keys(BorrowedRef dict);

    [DllImport(Library)]
    public static extern NewRef PyDict_Values(BorrowedRef dict);

    [DllImport(Library)]
    public static extern NewRef PyDict_Items(BorrowedRef dict);
}
