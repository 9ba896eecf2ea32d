/*
 * Stores the values of one record in `Items`, while the set of legal names comes from the
 * `__fields__` dict that `FixedDictMeta` builds for its class. Attribute and item writes end in
 * `Set`, which checks the type, stores through `KeyedContainer.SetValue` and records a change.
 * Item reads go through `Get`, which creates missing containers on demand. `Load` takes in plain
 * data and leaves undo and event delivery to its `DataLoad`; `Serialize` turns the current values
 * back into a dict.
 */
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
[PyType("xfield.FixedDict", Metaclass = typeof(FixedDictMeta), CreatedByNew = true)]
public sealed partial class FixedDict : KeyedContainer
{
    internal NewRef Get(Field field)
    {
        BorrowedRef value = Items.Find(field.Name);
        if (!value.IsNull)
            return value.Own();
        // A plain default is returned without being stored, so `Items` holds no entry for a plain
        // field until it is set or loaded.
        if (field.Type is not ContainerType type)
            return field.Type.Default.OrNone.Own();
        using NewRef container = type.Create(default);
        // The new container is stored so that later reads return the same object and changes to it
        // stay in the record. No change is recorded, because this is only a read.
        SetContainer(field.Name, field, container.Borrow());
        FromValue(container.Borrow())!.MarkAsRead();
        return container.Borrow().Own();
    }

    internal void Set(Field field, BorrowedRef value)
    {
        // `SetValue` expects an accepted value, so the check must come first. An unchanged value
        // makes it return false, and then nothing is recorded.
        if (!field.Type.Accepts(value))
            throw PyError.TypeError($"set field with invalid type({DisplayNames.OfValueType(value)})");
        if (SetValue(field.Name, field, value))
            RecordValueChange(field.Name, field);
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
            BorrowedRef attribute = CPython._PyType_Lookup(ObjectMemory.Type(self), name);
            // Deletions and class members that are not fields get Python's normal handling. Only a
            // non-null value for a field or an undeclared name goes on.
            if (value.IsNull || (!attribute.IsNull && !Field.PyBinding.Class.Accepts(attribute)))
                return CPython.PyObject_GenericSetAttr(self, name, value);
            FixedDict record = PyInstances.Self<FixedDict>(self.Pointer);
            if (attribute.IsNull)
                throw record.CreateUnknownFieldError(name);
            record.Set(PyInstances.Self<Field>(attribute.Pointer), value);
            return 0;
        }
        catch (Exception e)
        {
            // A managed exception must not cross the unmanaged boundary, so it is handed to
            // Python, and -1 tells the interpreter that the call failed.
            PyError.Fail(e);
            return -1;
        }
    }

    PyError CreateUnknownFieldError(BorrowedRef name) =>
        PyError.TypeError($"{ClassName} set field({DisplayNames.OfKey(name)}) error, field def miss");

    [Py("__getitem__")]
    NewRef GetItem(BorrowedRef name)
    {
        using NewRef fields = GetFields();
        using NewRef field = PyError.Check(CPython.PyObject_GetItem(fields.Borrow(), name));
        // An undeclared name has already failed in the lookup above with Python's own KeyError,
        // whereas `SetItem` raises a TypeError for it.
        return Get(Field.FromValue(field.Borrow())!);
    }

    [Py("__setitem__")]
    void SetItem(BorrowedRef name, BorrowedRef value) => Set(GetDefinition(name) ?? throw CreateUnknownFieldError(name), value);

    /// <summary>
    /// True for each declared field, even one that was never set.
    /// </summary>
    [Py("__contains__")]
    bool Contains(BorrowedRef name) => GetDefinition(name) is not null;

    [Py("__iter__")]
    NewRef Iterate()
    {
        using NewRef fields = GetFields();
        // The iterator keeps its own reference to the dict, so releasing `fields` here is
        // harmless. It yields declared names in ordinal order, whether set or not.
        return CPython.PyObject_GetIter(fields.Borrow());
    }

    public override NewRef Serialize(long mask, bool toDb, bool ignoreDefault)
    {
        using NewRef fields = GetFields(),
            result = PyError.Check(CPython.PyDict_New());
        // No copy is needed, because `RefreshClassFields` installs a new dict instead of changing
        // this one.
        foreach (var (name, definition) in new PyEntries(fields.Borrow()))
        {
            Field field = Field.FromValue(definition)!;
            BorrowedRef value = GetCurrentValue(name, field);
            // A field takes part if it shares at least one bit with the mask: modes 6 and mask 2
            // give 2, but modes 4 and mask 2 give 0 and skip it.
            if ((field.Modes & mask) == 0 || value.IsNull || (ignoreDefault && field.Type.IsDefault(value)))
                continue;
            if (field.Type.IsContainer && FromValue(value)!.IsUnused)
                continue;
            using NewRef reference = value.Own(),
                serializedValue = SerializeValue(field, value, mask, toDb, ignoreDefault);
            // Containers that serialize to nothing are left out, but an empty plain value such as
            // "" is kept.
            if (!field.Type.IsContainer || CPython.PyObject_Size(serializedValue.Borrow()) > 0)
                PythonValues.Set(result.Borrow(), name, serializedValue.Borrow());
        }
        return result.Borrow().Own();
    }

    internal override void Load(BorrowedRef data, DataLoad load)
    {
        if (!PythonValues.IsDict(data))
            throw PyError.TypeError("unserialize data must be a dict obj");
        // Entries under "$set" replace whole containers, while the others are merged into existing
        // ones. If a container field is in both, it is replaced first and then receives the merge.
        BorrowedRef replacedFields = PythonValues.Find(data, "$set"u8);
        if (!replacedFields.IsNull && PythonValues.IsDict(replacedFields))
            LoadFields(replacedFields, replaceContainers: true, load);
        LoadFields(data, replaceContainers: false, load);
    }

    /// <summary>
    /// Loads fields. Names that the class does not declare are ignored, because stored data may be older or newer than the class.
    /// </summary>
    void LoadFields(BorrowedRef data, bool replaceContainers, DataLoad load)
    {
        // The entries are copied because scripts may change the dict during the loop. The event is
        // only queued here and fires in `DataLoad.Complete`.
        foreach (var (name, value) in new CopiedEntries(data))
            if (GetDefinition(name) is { } field && LoadValue(field.Name, field, value, replaceContainers, load))
                load.AddEvent(Events, DynamicDictEvent.AnyChange, field.Name);
    }

    internal override Field? GetDefinition(BorrowedRef key)
    {
        using NewRef fields = GetFields();
        BorrowedRef definition = PythonValues.Find(fields.Borrow(), key);
        return definition.IsNull ? null : Field.FromValue(definition);
    }

    /// <summary>
    /// Unlike `Get`, this never creates a container, so the result can be null and callers must
    /// check for it.
    /// </summary>
    internal override BorrowedRef GetCurrentValue(BorrowedRef key, Field field)
    {
        BorrowedRef value = Items.Find(key);
        return value.IsNull ? field.Type.Default : value;
    }

    internal override PyError CreateTypeError(BorrowedRef key, Field field, BorrowedRef data) =>
        PyError.TypeError(
            $"unserialize field({ClassName}.{DisplayNames.OfKey(key)}) with invalid type({DisplayNames.OfValueType(data)})"
        );

    NewRef GetFields()
    {
        using NewRef self = ToPython.Value(this);
        return FixedDictMeta.GetFields(ObjectMemory.Type(self.Borrow()));
    }
}
