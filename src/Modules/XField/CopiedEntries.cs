using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// A copy of the current entries of a dict. Unlike with <see cref="PyEntries"/>, scripts may change the dict during the
/// enumeration.
/// </summary>
ref struct CopiedEntries
{
    /// <summary>The list of entries. It is null if there is at most one entry, which is the most common case.</summary>
    readonly NewRef items;
    readonly NewRef singleKey;
    readonly NewRef singleValue;
    readonly nint count;
    nint nextIndex;

    public CopiedEntries(BorrowedRef dict)
    {
        count = CPython.PyDict_Size(dict);
        if (count > 1)
            items = PyError.Check(CPython.PyDict_Items(dict));
        else
            foreach (var (key, value) in new PyEntries(dict))
            {
                singleKey = key.Own();
                singleValue = value.Own();
            }
    }

    public readonly CopiedEntries GetEnumerator() => this;

    public readonly unsafe (BorrowedRef Key, BorrowedRef Value) Current
    {
        get
        {
            if (items.IsNull)
                return (singleKey.Borrow(), singleValue.Borrow());
            BorrowedRef* pair = ObjectMemory.TupleItems(CPython.PyList_GetItem(items.Borrow(), nextIndex - 1));
            return (pair[0], pair[1]);
        }
    }

    public bool MoveNext() => nextIndex++ < count;

    public readonly void Dispose()
    {
        items.Dispose();
        singleKey.Dispose();
        singleValue.Dispose();
    }
}
