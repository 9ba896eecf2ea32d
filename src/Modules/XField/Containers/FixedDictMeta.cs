using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// The metaclass of record classes. It collects the fields that a class and its bases declare, ordered by name.
/// </summary>
[PyType("xfield.FixedDictMeta")]
public static unsafe partial class FixedDictMeta
{
    const string FieldsAttribute = "__fields__";

    static ReadOnlySpan<byte> FieldsAttributeUtf8 => "__fields__"u8;

    [Py("__init__")]
    static void Prepare(BorrowedRef type, string name, BorrowedRef parents, BorrowedRef names) => RefreshClassFields(type);

    [Py(Doc = "Returns the fields of a record class by name.")]
    static NewRef GetClassFields(BorrowedRef type)
    {
        using NewRef fields = GetFields(type),
            copy = PyError.Check(CPython.PyDict_New());
        foreach (var (name, field) in new PyEntries(fields.Borrow()))
            PythonValues.Set(copy.Borrow(), name, field);
        return copy.Borrow().Own();
    }

    [Py(Doc = "Collects the fields again after a script has changed them.")]
    static void RefreshClassFields(BorrowedRef type)
    {
        using var unsortedFields = new OwnedDict();
        using var recordClass = new PyObject(type);
        using PyObject bases = recordClass.Get("__mro__");
        // Start with the most distant base class, so that a class can replace inherited fields.
        foreach (PyObject baseClass in bases.As<List<PyObject>>().AsEnumerable().Reverse())
            using (baseClass)
                CollectFields(baseClass, unsortedFields);

        using NewRef keys = PyError.Check(CPython.PyDict_Keys(unsortedFields.Ref));
        List<string> names = PyConvert<List<string>>.Read(keys.Borrow());
        names.Sort(StringComparer.Ordinal);
        using var fields = new OwnedDict();
        foreach (string name in names)
        {
            using NewRef key = ToPython.Value(name);
            fields.Set(key.Borrow(), unsortedFields.Find(key.Borrow()));
            Field.FromValue(unsortedFields.Find(key.Borrow()))!.SetName(key.Borrow());
        }
        recordClass.Set(FieldsAttribute, fields);
    }

    /// <summary>
    /// Adds the fields that one class declares, and removes inherited fields that the class replaces with other members.
    /// </summary>
    static void CollectFields(PyObject type, OwnedDict fields)
    {
        using PyObject attributes = type.Get("__dict__"),
            members = attributes.CallMethod<PyObject>("copy");
        foreach (var (name, member) in new PyEntries(members.Ref))
            if (Field.PyBinding.Class.Accepts(member))
                fields.Set(name, member);
            else if (!fields.Find(name).IsNull)
                fields.Remove(name);
    }

    /// <summary>Returns the fields of a record class as a dict that never changes.</summary>
    internal static NewRef GetFields(BorrowedRef type)
    {
        fixed (byte* name = FieldsAttributeUtf8)
            return PyError.Check(CPython.PyObject_GetAttrString(type, name));
    }
}
