using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>A Python dict that belongs to a C# object. The cycle collector looks into it by itself.</summary>
class Table() : PyObject(PyError.Check(CPython.PyDict_New()))
{
    public int Count => (int)CPython.PyDict_Size(Ref);

    /// <summary>The value under a key, or null.</summary>
    public BorrowedRef Find(BorrowedRef key) => Values.Find(Ref, key);

    public void Set(BorrowedRef key, BorrowedRef value) => Values.Set(Ref, key, value);

    public void Remove(BorrowedRef key) => PyError.Check(CPython.PyDict_DelItem(Ref, key));

    public void Clear() => CPython.PyDict_Clear(Ref);

    /// <summary>The entries, in their order. The table must not change meanwhile.</summary>
    public PyEntries Entries => new(Ref);

    /// <summary>
    /// The entries as they are now. Whoever makes Python objects meanwhile needs these: a collection can start any time, and with
    /// it scripts that change the table.
    /// </summary>
    public CopiedEntries Copy => new(Ref);
}
