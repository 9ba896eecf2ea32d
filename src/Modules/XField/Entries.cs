using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>The entries that a dict of a script has now. Scripts may change it while they are gone through.</summary>
ref struct Entries(BorrowedRef dict)
{
    readonly NewRef items = PyError.Check(CPython.PyDict_Items(dict));
    nint next;

    public readonly Entries GetEnumerator() => this;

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
