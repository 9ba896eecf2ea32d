using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>A Python dict that belongs to a C# object. The interpreter's garbage collector visits it automatically.</summary>
class OwnedDict() : PyObject(PyError.Check(CPython.PyDict_New()))
{
    public int Count => (int)CPython.PyDict_Size(Ref);

    /// <summary>Returns the value under a key, or null.</summary>
    public BorrowedRef Find(BorrowedRef key) => PythonValues.Find(Ref, key);

    public void Set(BorrowedRef key, BorrowedRef value) => PythonValues.Set(Ref, key, value);

    public void Remove(BorrowedRef key) => PyError.Check(CPython.PyDict_DelItem(Ref, key));

    public void Clear() => CPython.PyDict_Clear(Ref);

    /// <summary>Gets the entries in their order. The dict must not change during the enumeration.</summary>
    public PyEntries Entries => new(Ref);

    /// <summary>
    /// Gets a copy of the current entries. Use this property if Python objects are created during the enumeration, because that
    /// can start a garbage collection, which can run scripts that change the dict.
    /// </summary>
    public CopiedEntries EntriesCopy => new(Ref);
}
