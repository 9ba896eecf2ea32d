using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>
/// Enumerates the entries of a dict in order: <c>foreach (var (key, value) in new PyEntries(dict))</c>. The dict must not change
/// during the enumeration.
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
        fixed (nint* positionPointer = &position)
        fixed (BorrowedRef* keyPointer = &key)
        fixed (BorrowedRef* valuePointer = &value)
            return CPython.PyDict_Next(dict, positionPointer, keyPointer, valuePointer) != 0;
    }
}
