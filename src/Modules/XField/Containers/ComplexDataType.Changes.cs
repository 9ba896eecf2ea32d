using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

// The changes since the last flush. Changes for other clients and changes for the database are recorded and flushed separately.
partial class ComplexDataType
{
    ChangeLog? syncChanges;
    ChangeLog? persistentChanges;

    [Py("sync_field_dirty")]
    public bool IsSyncDirty => syncChanges is { Count: > 0 };

    [Py("persistent_field_dirty")]
    public bool IsPersistentDirty => persistentChanges is { Count: > 0 };

    internal ChangeLog? SyncChanges => syncChanges;

    internal ChangeLog? PersistentChanges => persistentChanges;

    /// <summary>Gets the modes that apply to the values in this container.</summary>
    internal int EffectiveModes => parent is null ? definitionModes : parent.Value.GetModes(definitionModes);

    /// <summary>Returns the modes that apply to a value, based on the modes of its definition.</summary>
    internal virtual int GetModes(int modes) => modes;

    /// <summary>Gets whether any change means that the entire container must be sent, as for a list.</summary>
    internal virtual bool RequiresFullUpdate => false;

    /// <summary>Records a change in this container and in its parents, and calls the callbacks.</summary>
    /// <param name="itemKey">The name or key of the value, or None if it has none.</param>
    /// <param name="modes">The modes of the value.</param>
    /// <param name="kinds">The kinds of changes to record: for other clients, for the database, or both.</param>
    internal void Record(BorrowedRef itemKey, int modes, Change change, int kinds = FieldModes.BothKinds)
    {
        kinds &= FieldModes.GetChangeKinds(modes);
        if ((kinds & SyncMode.Tracked) != 0)
            (syncChanges ??= new()).Add(itemKey, change);
        if ((kinds & PersistentMode.Tracked) != 0)
            (persistentChanges ??= new()).Add(itemKey, change);
        Events?.Fire(DynamicDictEvent.AnyChange, itemKey);
        NotifyParent(kinds);
    }

    /// <summary>Records a change inside this container as a change of its parent.</summary>
    internal void NotifyParent(int kinds) =>
        Parent?.Record(KeyOrNone, EffectiveModes, RequiresFullUpdate ? Change.Replaced : Change.Changed, kinds);

    BorrowedRef KeyOrNone => key is null ? Builtins.None : key.Ref;

    [Py(Doc = "Discards the recorded changes for other clients, including those of child containers.")]
    public void ClearSyncChangeFields() => ClearChanges(syncChanges, static child => child.ClearSyncChangeFields());

    [Py(Doc = "Discards the recorded changes for the database, including those of child containers.")]
    public void ClearPersistentChangeFields() =>
        ClearChanges(persistentChanges, static child => child.ClearPersistentChangeFields());

    void ClearChanges(ChangeLog? changes, Action<ComplexDataType> clearChild)
    {
        if (changes is not { Count: > 0 })
            return;
        ForEachChanged(changes, clearChild);
        changes.Clear();
    }

    /// <summary>Visits the direct children that may contain changes.</summary>
    internal virtual void ForEachChanged(ChangeLog changes, Action<ComplexDataType> visit) => ForEachChild(visit);

    [Py("_SerializeSyncChangeFields", Doc = "Returns the changes for other clients as plain data, or None if there are none.")]
    public NewRef SerializeSyncChanges(long mask)
    {
        if (!IsSyncDirty)
            return ToPython.None;
        NewRef changes = WriteSyncChanges(mask);
        return changes.IsNull ? PyError.Check(CPython.PyDict_New()) : changes;
    }

    /// <summary>Returns the changes of the fields whose modes match the mask, or null if there are none.</summary>
    internal abstract NewRef WriteSyncChanges(long mask);

    [Py(Doc = "Returns the changes for the database as an update document with $set and $unset.")]
    public NewRef SerializeMongoUpdateDocuments(long mask)
    {
        using NewRef document = PyError.Check(CPython.PyDict_New()),
            set = PyError.Check(CPython.PyDict_New()),
            unset = PyError.Check(CPython.PyDict_New());
        if (IsPersistentDirty)
            WriteDatabaseChanges(GetFullPath(), mask, set.Borrow(), unset.Borrow());
        if (CPython.PyDict_Size(set.Borrow()) > 0)
            PythonValues.Set(document.Borrow(), "$set"u8, set.Borrow());
        if (CPython.PyDict_Size(unset.Borrow()) > 0)
            PythonValues.Set(document.Borrow(), "$unset"u8, unset.Borrow());
        return document.Borrow().Own();
    }

    /// <summary>
    /// Adds the changes to the "$set" and "$unset" parts of an update document. By default, the entire container is written as
    /// one value.
    /// </summary>
    /// <param name="path">The path of this container in the document.</param>
    internal virtual void WriteDatabaseChanges(string path, long mask, BorrowedRef set, BorrowedRef unset)
    {
        using NewRef serializedValue = Serialize(mask, toDb: true, ignoreDefault: false);
        PythonValues.Set(set, path, serializedValue.Borrow());
    }
}
