using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// The metaclass of record classes. It collects the fields that a class and its bases declare, ordered by name.
/// </summary>
[PyType("xfield.FixedDictMeta")]
public static unsafe partial class FixedDictMeta
{
    const string Fields = "__fields__";

    static ReadOnlySpan<byte> FieldsUtf8 => "__fields__"u8;

    [Py("__init__")]
    static void Prepare(BorrowedRef type, string name, BorrowedRef parents, BorrowedRef names) => RefreshClassFields(type);

    [Py(Doc = "The fields of a record class by name.")]
    static NewRef GetClassFields(BorrowedRef type)
    {
        using NewRef fields = FieldsOf(type),
            copy = PyError.Check(CPython.PyDict_New());
        foreach (var (name, field) in new PyEntries(fields.Borrow()))
            Values.Set(copy.Borrow(), name, field);
        return copy.Borrow().Own();
    }

    [Py(Doc = "Collects the fields again, after a script has set other ones.")]
    static void RefreshClassFields(BorrowedRef type)
    {
        using var found = new Table();
        using var record = new PyObject(type);
        using PyObject bases = record.Get("__mro__");
        // Start with the most distant base class, so that a class can replace inherited fields.
        foreach (PyObject part in bases.As<List<PyObject>>().AsEnumerable().Reverse())
            using (part)
                Collect(part, found);

        using NewRef keys = PyError.Check(CPython.PyDict_Keys(found.Ref));
        List<string> names = PyConvert<List<string>>.Read(keys.Borrow());
        names.Sort(StringComparer.Ordinal);
        using var fields = new Table();
        foreach (string name in names)
        {
            using NewRef text = ToPython.Value(name);
            fields.Set(text.Borrow(), found.Find(text.Borrow()));
            Field.Find(found.Find(text.Borrow()))!.SetName(text.Borrow());
        }
        record.Set(Fields, fields);
    }

    /// <summary>Adds the fields that one class declares.</summary>
    static void Collect(PyObject type, Table found)
    {
        using PyObject names = type.Get("__dict__"),
            members = names.CallMethod<PyObject>("copy");
        foreach (var (name, member) in new PyEntries(members.Ref))
            if (Field.PyBinding.Class.Accepts(member))
                found.Set(name, member);
            else if (!found.Find(name).IsNull)
                found.Remove(name);
    }

    /// <summary>Returns the fields of a record class as a dict that never changes.</summary>
    internal static NewRef FieldsOf(BorrowedRef type)
    {
        fixed (byte* name = FieldsUtf8)
            return PyError.Check(CPython.PyObject_GetAttrString(type, name));
    }
}
