using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>The entries that a dict of a script has now. Unlike <see cref="PyEntries"/> it lets scripts change the dict meanwhile.</summary>
ref struct CopiedEntries(BorrowedRef dict)
{
    readonly NewRef items = PyError.Check(CPython.PyDict_Items(dict));
    nint next;

    public readonly CopiedEntries GetEnumerator() => this;

    public readonly unsafe (BorrowedRef Key, BorrowedRef Value) Current
    {
        get
        {
            BorrowedRef* pair = InPlace.TupleItems(CPython.PyList_GetItem(items.Borrow(), next - 1));
            return (pair[0], pair[1]);
        }
    }

    public bool MoveNext() => next++ < CPython.PyList_Size(items.Borrow());

    public readonly void Dispose() => items.Dispose();
}
