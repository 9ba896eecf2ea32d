using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// A record. Scripts derive classes from it that declare the fields. Field values can be accessed as attributes, or as items by
/// name. A field that was never set has its default value, or an empty container if it is a container field. Other attributes
/// must be declared in the class, too: <c>owner = None</c>.
/// </summary>
[PyType("xfield.FixedDict", Metaclass = typeof(FixedDictMeta), MadeByNew = true)]
public sealed partial class FixedDict : KeyedContainer
{
    internal NewRef Get(Field field)
    {
        BorrowedRef value = Items.Find(field.Name);
        if (!value.IsNull)
            return value.Own();
        if (field.Type is not ContainerType type)
            return field.Type.Default.OrNone.Own();
        using NewRef made = type.New(default);
        PutContainer(field.Name, field, made.Borrow());
        Of(made.Borrow())!.MarkAsRead();
        return made.Borrow().Own();
    }

    internal void Set(Field field, BorrowedRef value)
    {
        if (!field.Type.Accepts(value))
            throw PyError.TypeError($"set field with invalid type({Names.TypeOf(value)})");
        if (Put(field.Name, field, value))
            RecordPut(field.Name, field);
    }

    /// <summary>
    /// Sets a field or another attribute that the class declares. Any other name is probably a misspelled field, which would be
    /// neither sent nor saved, and causes an exception.
    /// </summary>
    [Py("__setattr__"), UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int SetAttribute(BorrowedRef self, BorrowedRef name, BorrowedRef value)
    {
        try
        {
            BorrowedRef declared = CPython._PyType_Lookup(InPlace.Type(self), name);
            if (value.IsNull || (!declared.IsNull && !Field.PyBinding.Class.Accepts(declared)))
                return CPython.PyObject_GenericSetAttr(self, name, value);
            FixedDict record = PyInstances.Self<FixedDict>(self.Pointer);
            if (declared.IsNull)
                throw record.UnknownField(name);
            record.Set(PyInstances.Self<Field>(declared.Pointer), value);
            return 0;
        }
        catch (Exception e)
        {
            PyError.Fail(e);
            return -1;
        }
    }

    PyError UnknownField(BorrowedRef name) => PyError.TypeError($"{ClassName} set field({Names.Of(name)}) error, field def miss");

    [Py("__getitem__")]
    NewRef GetItem(BorrowedRef name)
    {
        using NewRef fields = Fields();
        using NewRef field = PyError.Check(CPython.PyObject_GetItem(fields.Borrow(), name));
        return Get(Field.Find(field.Borrow())!);
    }

    [Py("__setitem__")]
    void SetItem(BorrowedRef name, BorrowedRef value) => Set(DefinitionAt(name) ?? throw UnknownField(name), value);

    [Py("__contains__")]
    bool Contains(BorrowedRef name) => DefinitionAt(name) is not null;

    [Py("__iter__")]
    NewRef Iterate()
    {
        using NewRef fields = Fields();
        return CPython.PyObject_GetIter(fields.Borrow());
    }

    public override NewRef Serialize(long mask, bool toDb, bool ignoreDefault)
    {
        using NewRef fields = Fields(),
            form = PyError.Check(CPython.PyDict_New());
        foreach (var (name, definition) in new PyEntries(fields.Borrow()))
        {
            Field field = Field.Find(definition)!;
            BorrowedRef value = Current(name, field);
            if ((field.Modes & mask) == 0 || value.IsNull || (ignoreDefault && field.Type.IsDefault(value)))
                continue;
            if (field.Type.IsContainer && Of(value)!.IsUnused)
                continue;
            using NewRef held = value.Own(),
                part = FormOf(field, value, mask, toDb, ignoreDefault);
            if (!field.Type.IsContainer || CPython.PyObject_Size(part.Borrow()) > 0)
                Values.Set(form.Borrow(), name, part.Borrow());
        }
        return form.Borrow().Own();
    }

    internal override void Load(BorrowedRef data, Loading loading)
    {
        if (!Values.IsDict(data))
            throw PyError.TypeError("unserialize data must be a dict obj");
        BorrowedRef replaced = Values.Find(data, "$set"u8);
        if (!replaced.IsNull && Values.IsDict(replaced))
            LoadFields(replaced, whole: true, loading);
        LoadFields(data, whole: false, loading);
    }

    /// <summary>
    /// Loads fields. Names that the class does not declare are ignored, because stored data may be older or newer than the class.
    /// </summary>
    void LoadFields(BorrowedRef data, bool whole, Loading loading)
    {
        foreach (var (name, value) in new CopiedEntries(data))
            if (DefinitionAt(name) is { } field && LoadValue(field.Name, field, value, whole, loading))
                loading.Tell(Events, DynamicDictEvent.AnyChange, field.Name);
    }

    internal override Field? DefinitionAt(BorrowedRef key)
    {
        using NewRef fields = Fields();
        BorrowedRef found = Values.Find(fields.Borrow(), key);
        return found.IsNull ? null : Field.Find(found);
    }

    internal override BorrowedRef Current(BorrowedRef key, Field field)
    {
        BorrowedRef value = Items.Find(key);
        return value.IsNull ? field.Type.Default : value;
    }

    internal override PyError Misfit(BorrowedRef key, Field field, BorrowedRef data) =>
        PyError.TypeError($"unserialize field({ClassName}.{Names.Of(key)}) with invalid type({Names.TypeOf(data)})");

    NewRef Fields()
    {
        using NewRef self = ToPython.Value(this);
        return FixedDictMeta.FieldsOf(InPlace.Type(self.Borrow()));
    }
}
