using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>The base class for records and dicts, which record changes separately for each value.</summary>
public abstract class KeyedContainer : ComplexDataType
{
    private protected KeyedContainer()
        : base(new OwnedDict()) { }

    internal OwnedDict Items => (OwnedDict)Content;

    /// <summary>Returns the definition of the value under a key, or null if the class no longer has this field.</summary>
    internal abstract Field? GetDefinition(BorrowedRef key);

    /// <summary>Returns the value under a key, or the default value of a plain field. Returns null if there is neither.</summary>
    internal abstract BorrowedRef GetCurrentValue(BorrowedRef key, Field field);

    /// <summary>Returns the exception for data that does not match its field.</summary>
    internal abstract PyError CreateTypeError(BorrowedRef key, Field field, BorrowedRef data);

    /// <summary>Sets a value that the field accepts. Returns false if the value has not changed.</summary>
    internal bool SetValue(BorrowedRef key, Field field, BorrowedRef value)
    {
        if (field.Type is ContainerType type)
        {
            if (Items.Find(key) == value)
                return false;
            using NewRef storedValue = type.GetStoredObject(value);
            SetContainer(key, field, storedValue.Borrow());
            return true;
        }
        BorrowedRef oldValue = GetCurrentValue(key, field);
        if (!oldValue.IsNull && PythonValues.AreEqual(oldValue, value))
            return false;
        Items.Set(key, value);
        return true;
    }

    internal void SetContainer(BorrowedRef key, Field field, BorrowedRef value)
    {
        BorrowedRef existing = Items.Find(key);
        using NewRef oldValue = existing.IsNull ? default : existing.Own();
        AddChild(FromValue(value)!, key, field.Modes);
        Items.Set(key, value);
        ReleaseReplacedValue(key, oldValue.Borrow());
    }

    internal override void ReleaseReplacedValue(BorrowedRef key, BorrowedRef oldValue) => ReleaseChild(oldValue);

    internal override void Restore(BorrowedRef key, BorrowedRef oldValue)
    {
        BorrowedRef existing = Items.Find(key);
        using NewRef loadedValue = existing.IsNull ? default : existing.Own();
        if (!oldValue.IsNull)
            Items.Set(key, oldValue);
        else if (!existing.IsNull)
            Items.Remove(key);
        if (existing != oldValue)
            ReleaseChild(loadedValue.Borrow());
    }

    internal override bool IsBlank
    {
        get
        {
            foreach (var (_, value) in Items.Entries)
                if (FromValue(value) is not { IsUnused: true })
                    return false;
            return true;
        }
    }

    /// <summary>Removes a value and returns it, or null if there is none.</summary>
    internal NewRef RemoveValue(BorrowedRef key)
    {
        BorrowedRef existing = Items.Find(key);
        if (existing.IsNull)
            return default;
        NewRef value = existing.Own();
        Items.Remove(key);
        ReleaseChild(existing);
        return value;
    }

    internal void RecordValueChange(BorrowedRef key, Field field) =>
        Record(key, GetModes(field.Modes), field.Type.IsContainer ? Change.Replaced : Change.Changed);

    /// <summary>Loads the value of a key. Returns false if a plain value has not changed.</summary>
    /// <param name="replaceContainer">
    /// Whether to replace a container instead of changing its content. The first data of a container whose class is selected
    /// for each value always replaces it.
    /// </param>
    internal bool LoadValue(BorrowedRef key, Field field, BorrowedRef data, bool replaceContainer, DataLoad load)
    {
        if (field.Type is not ContainerType type)
        {
            if (!field.Type.Accepts(data))
                throw CreateTypeError(key, field, data);
            BorrowedRef oldValue = GetCurrentValue(key, field);
            if (!oldValue.IsNull && PythonValues.AreEqual(oldValue, data))
                return false;
            load.StorePreviousValue(this, key, Items.Find(key));
            Items.Set(key, data);
            return true;
        }
        BorrowedRef currentValue = Items.Find(key);
        bool hasCorrectClass = !(load.IsInit && type.SelectsClass);
        if (!currentValue.IsNull && !replaceContainer && hasCorrectClass)
        {
            FromValue(currentValue)!.Load(data, load);
            return true;
        }
        using NewRef container = Create(type, data, load.FromDb);
        AddChild(FromValue(container.Borrow())!, key, field.Modes);
        load.StorePreviousValue(this, key, Items.Find(key));
        Items.Set(key, container.Borrow());
        load.ScheduleInitHook(container.Borrow());
        return true;
    }

    internal override void ForEachChanged(ChangeLog changes, Action<ComplexDataType> visit)
    {
        foreach (var (key, _) in changes.EntriesCopy)
            if (FromValue(Items.Find(key)) is { } child)
                visit(child);
    }

    internal override NewRef WriteSyncChanges(long mask)
    {
        if (!IsSyncDirty)
            return default;
        using NewRef result = PyError.Check(CPython.PyDict_New()),
            replacedValues = PyError.Check(CPython.PyDict_New()),
            deletedKeys = PyError.Check(CPython.PyList_New(0));
        foreach (var (key, entry) in SyncChanges!.EntriesCopy)
        {
            if (GetDefinition(key) is not { } field || (GetModes(field.Modes) & mask) == 0)
                continue;
            BorrowedRef value = Items.Find(key);
            using NewRef reference = value.IsNull ? default : value.Own();
            switch (GetCurrentChange(entry, value))
            {
                case Change.Deleted:
                    PyError.Check(CPython.PyList_Append(deletedKeys.Borrow(), key));
                    break;
                case Change.Replaced:
                    using (NewRef serializedValue = SerializeValue(field, value, mask, toDb: false, ignoreDefault: false))
                        PythonValues.Set(replacedValues.Borrow(), key, serializedValue.Borrow());
                    break;
                default:
                    using (NewRef valueChanges = field.Type.IsContainer ? FromValue(value)!.WriteSyncChanges(mask) : value.Own())
                        if (!valueChanges.IsNull)
                            PythonValues.Set(result.Borrow(), key, valueChanges.Borrow());
                    break;
            }
        }
        if (CPython.PyDict_Size(replacedValues.Borrow()) > 0)
            PythonValues.Set(result.Borrow(), "$set"u8, replacedValues.Borrow());
        if (CPython.PyList_Size(deletedKeys.Borrow()) > 0)
            PythonValues.Set(result.Borrow(), "$del"u8, deletedKeys.Borrow());
        return CPython.PyDict_Size(result.Borrow()) > 0 ? result.Borrow().Own() : default;
    }

    internal override void WriteDatabaseChanges(string path, long mask, BorrowedRef set, BorrowedRef unset)
    {
        if (!IsPersistentDirty)
            return;
        foreach (var (key, entry) in PersistentChanges!.EntriesCopy)
        {
            if (GetDefinition(key) is not { } field || (GetModes(field.Modes) & mask) == 0)
                continue;
            string valuePath = JoinPath(path, PythonValues.GetText(key));
            BorrowedRef value = Items.Find(key);
            using NewRef reference = value.IsNull ? default : value.Own();
            switch (GetCurrentChange(entry, value))
            {
                case Change.Deleted:
                    using (NewRef flagValue = ToPython.Value(1))
                        PythonValues.Set(unset, valuePath, flagValue.Borrow());
                    break;
                case Change.Changed when field.Type.IsContainer:
                    FromValue(value)!.WriteDatabaseChanges(valuePath, mask, set, unset);
                    break;
                default:
                    using (NewRef serializedValue = SerializeValue(field, value, mask, toDb: true, ignoreDefault: false))
                        PythonValues.Set(set, valuePath, serializedValue.Borrow());
                    break;
            }
        }
    }

    /// <summary>
    /// Returns how a recorded change must be sent now. A load may have removed or restored the value since the change was
    /// recorded.
    /// </summary>
    static Change GetCurrentChange(BorrowedRef entry, BorrowedRef value)
    {
        Change change = ChangeLog.ReadChange(entry);
        return value.IsNull ? Change.Deleted
            : change == Change.Deleted ? Change.Replaced
            : change;
    }

    /// <summary>Returns a value as plain data. Values that are not containers are returned unchanged.</summary>
    internal static NewRef SerializeValue(Field field, BorrowedRef value, long mask, bool toDb, bool ignoreDefault) =>
        field.Type.IsContainer ? FromValue(value)!.Serialize(mask, toDb, ignoreDefault) : value.Own();

    internal override NewRef ListValues() => PyError.Check(CPython.PyDict_Values(Items.Ref));

    internal override void ClearContent() => Items.Clear();
}
