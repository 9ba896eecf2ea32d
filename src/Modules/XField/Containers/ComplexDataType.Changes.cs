using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

// What has changed since the last flush. There are two kinds of changes, for other clients and for the database, which are
// flushed apart from each other.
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

    /// <summary>The modes that hold for the values in this container.</summary>
    internal int EffectiveModes => parent is null ? ownModes : parent.Value.ModesOf(ownModes);

    /// <summary>The modes of a value with its own definition's modes.</summary>
    internal virtual int ModesOf(int modes) => modes;

    /// <summary>Whether changes inside go out as the whole container, as for a list.</summary>
    internal virtual bool ChangesAsAWhole => false;

    /// <summary>Remembers a change here and further up, and tells the callbacks.</summary>
    /// <param name="at">The name or key, None where there is none.</param>
    /// <param name="modes">The modes of the value.</param>
    /// <param name="kinds">The kinds of changes that there are further down.</param>
    internal void Record(BorrowedRef at, int modes, Change change, int kinds = FieldModes.BothKinds)
    {
        kinds &= FieldModes.Kinds(modes);
        if ((kinds & SyncMode.Tracked) != 0)
            (syncChanges ??= new()).Add(at, change);
        if ((kinds & PersistentMode.Tracked) != 0)
            (persistentChanges ??= new()).Add(at, change);
        Events?.Fire(DynamicDictEvent.AnyChange, at);
        TellParent(kinds);
    }

    /// <summary>Makes a change inside this container one of its parent's.</summary>
    internal void TellParent(int kinds) =>
        Parent?.Record(KeyOrNone, EffectiveModes, ChangesAsAWhole ? Change.Replaced : Change.Changed, kinds);

    BorrowedRef KeyOrNone => key is null ? Known.None : key.Ref;

    [Py(Doc = "Forgets the changes for other clients, here and further down.")]
    public void ClearSyncChangeFields() => Clear(syncChanges, static child => child.ClearSyncChangeFields());

    [Py(Doc = "Forgets the changes for the database, here and further down.")]
    public void ClearPersistentChangeFields() => Clear(persistentChanges, static child => child.ClearPersistentChangeFields());

    void Clear(ChangeLog? changes, Action<ComplexDataType> clearChild)
    {
        if (changes is not { Count: > 0 })
            return;
        ForEachChanged(changes, clearChild);
        changes.Clear();
    }

    /// <summary>Visits the containers in this one in which something has changed.</summary>
    internal virtual void ForEachChanged(ChangeLog changes, Action<ComplexDataType> visit) => ForEachChild(visit);

    [Py("_SerializeSyncChangeFields", Doc = "The changes for other clients as plain data; None without any.")]
    public NewRef SerializeSyncChanges(long mask)
    {
        if (!IsSyncDirty)
            return ToPython.None;
        NewRef changes = WriteSyncChanges(mask);
        return changes.IsNull ? PyError.Check(CPython.PyDict_New()) : changes;
    }

    /// <summary>The changes of fields with these modes; null when there are none.</summary>
    internal abstract NewRef WriteSyncChanges(long mask);

    [Py(Doc = "The changes for the database as an update document with $set and $unset.")]
    public NewRef SerializeMongoUpdateDocuments(long mask)
    {
        using NewRef document = PyError.Check(CPython.PyDict_New()),
            set = PyError.Check(CPython.PyDict_New()),
            unset = PyError.Check(CPython.PyDict_New());
        if (IsPersistentDirty)
            WriteDatabaseChanges(FullPath(), mask, set.Borrow(), unset.Borrow());
        if (CPython.PyDict_Size(set.Borrow()) > 0)
            Values.Set(document.Borrow(), "$set"u8, set.Borrow());
        if (CPython.PyDict_Size(unset.Borrow()) > 0)
            Values.Set(document.Borrow(), "$unset"u8, unset.Borrow());
        return document.Borrow().Own();
    }

    /// <summary>Adds the changes to the two parts of a document. By default the whole container is one value.</summary>
    /// <param name="path">Where this container is in the document.</param>
    internal virtual void WriteDatabaseChanges(string path, long mask, BorrowedRef set, BorrowedRef unset)
    {
        using NewRef form = Serialize(mask, toDb: true, ignoreDefault: false);
        Values.Set(set, path, form.Borrow());
    }
}
