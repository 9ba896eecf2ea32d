using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>The base class for records and dicts, which record changes separately for each value.</summary>
public abstract class KeyedContainer : ComplexDataType
{
    private protected KeyedContainer()
        : base(new Table()) { }

    internal Table Items => (Table)Content;

    /// <summary>Returns the definition of the value under a key, or null if the class no longer has this field.</summary>
    internal abstract Field? DefinitionAt(BorrowedRef key);

    /// <summary>Returns the value under a key, or the default value of a plain field. Returns null if there is neither.</summary>
    internal abstract BorrowedRef Current(BorrowedRef key, Field field);

    /// <summary>Returns the exception for data that does not match its field.</summary>
    internal abstract PyError Misfit(BorrowedRef key, Field field, BorrowedRef data);

    /// <summary>Sets a value that the field accepts. Returns false if the value has not changed.</summary>
    internal bool Put(BorrowedRef key, Field field, BorrowedRef value)
    {
        if (field.Type is ContainerType type)
        {
            if (Items.Find(key) == value)
                return false;
            using NewRef kept = type.Keep(value);
            PutContainer(key, field, kept.Borrow());
            return true;
        }
        BorrowedRef old = Current(key, field);
        if (!old.IsNull && Values.Equal(old, value))
            return false;
        Items.Set(key, value);
        return true;
    }

    internal void PutContainer(BorrowedRef key, Field field, BorrowedRef value)
    {
        BorrowedRef before = Items.Find(key);
        using NewRef old = before.IsNull ? default : before.Own();
        Adopt(Of(value)!, key, field.Modes);
        Items.Set(key, value);
        LetGo(key, old.Borrow());
    }

    internal override void LetGo(BorrowedRef key, BorrowedRef old) => Dismiss(old);

    internal override void Restore(BorrowedRef key, BorrowedRef old)
    {
        BorrowedRef found = Items.Find(key);
        using NewRef loaded = found.IsNull ? default : found.Own();
        if (!old.IsNull)
            Items.Set(key, old);
        else if (!found.IsNull)
            Items.Remove(key);
        if (found != old)
            Dismiss(loaded.Borrow());
    }

    internal override bool IsBlank
    {
        get
        {
            foreach (var (_, value) in Items.Entries)
                if (Of(value) is not { IsUnused: true })
                    return false;
            return true;
        }
    }

    /// <summary>Removes a value and returns it, or null if there is none.</summary>
    internal NewRef Take(BorrowedRef key)
    {
        BorrowedRef found = Items.Find(key);
        if (found.IsNull)
            return default;
        NewRef value = found.Own();
        Items.Remove(key);
        Dismiss(found);
        return value;
    }

    internal void RecordPut(BorrowedRef key, Field field) =>
        Record(key, ModesOf(field.Modes), field.Type.IsContainer ? Change.Replaced : Change.Changed);

    /// <summary>Loads a value. Returns false if it has not changed.</summary>
    /// <param name="whole">Whether to replace a container instead of changing its content.</param>
    internal bool LoadValue(BorrowedRef key, Field field, BorrowedRef data, bool whole, Loading loading)
    {
        if (field.Type is not ContainerType type)
        {
            if (!field.Type.Accepts(data))
                throw Misfit(key, field, data);
            BorrowedRef old = Current(key, field);
            if (!old.IsNull && Values.Equal(old, data))
                return false;
            loading.Note(this, key, Items.Find(key));
            Items.Set(key, data);
            return true;
        }
        BorrowedRef present = Items.Find(key);
        bool rightClass = !(loading.IsInit && type.IsChosen);
        if (!present.IsNull && !whole && rightClass)
        {
            Of(present)!.Load(data, loading);
            return true;
        }
        using NewRef made = Make(type, data, loading.FromDb);
        Adopt(Of(made.Borrow())!, key, field.Modes);
        loading.Note(this, key, Items.Find(key));
        Items.Set(key, made.Borrow());
        loading.TellInitialised(made.Borrow());
        return true;
    }

    internal override void ForEachChanged(ChangeLog changes, Action<ComplexDataType> visit)
    {
        foreach (var (key, _) in changes.Copy)
            if (Of(Items.Find(key)) is { } child)
                visit(child);
    }

    internal override NewRef WriteSyncChanges(long mask)
    {
        if (!IsSyncDirty)
            return default;
        using NewRef form = PyError.Check(CPython.PyDict_New()),
            replaced = PyError.Check(CPython.PyDict_New()),
            deleted = PyError.Check(CPython.PyList_New(0));
        foreach (var (key, mark) in SyncChanges!.Copy)
        {
            if (DefinitionAt(key) is not { } field || (ModesOf(field.Modes) & mask) == 0)
                continue;
            BorrowedRef value = Items.Find(key);
            using NewRef held = value.IsNull ? default : value.Own();
            switch (Outcome(mark, value))
            {
                case Change.Deleted:
                    PyError.Check(CPython.PyList_Append(deleted.Borrow(), key));
                    break;
                case Change.Replaced:
                    using (NewRef whole = FormOf(field, value, mask, toDb: false, ignoreDefault: false))
                        Values.Set(replaced.Borrow(), key, whole.Borrow());
                    break;
                default:
                    using (NewRef part = field.Type.IsContainer ? Of(value)!.WriteSyncChanges(mask) : value.Own())
                        if (!part.IsNull)
                            Values.Set(form.Borrow(), key, part.Borrow());
                    break;
            }
        }
        if (CPython.PyDict_Size(replaced.Borrow()) > 0)
            Values.Set(form.Borrow(), "$set"u8, replaced.Borrow());
        if (CPython.PyList_Size(deleted.Borrow()) > 0)
            Values.Set(form.Borrow(), "$del"u8, deleted.Borrow());
        return CPython.PyDict_Size(form.Borrow()) > 0 ? form.Borrow().Own() : default;
    }

    internal override void WriteDatabaseChanges(string path, long mask, BorrowedRef set, BorrowedRef unset)
    {
        if (!IsPersistentDirty)
            return;
        foreach (var (key, mark) in PersistentChanges!.Copy)
        {
            if (DefinitionAt(key) is not { } field || (ModesOf(field.Modes) & mask) == 0)
                continue;
            string place = Join(path, Values.Text(key));
            BorrowedRef value = Items.Find(key);
            using NewRef held = value.IsNull ? default : value.Own();
            switch (Outcome(mark, value))
            {
                case Change.Deleted:
                    using (NewRef one = ToPython.Value(1))
                        Values.Set(unset, place, one.Borrow());
                    break;
                case Change.Changed when field.Type.IsContainer:
                    Of(value)!.WriteDatabaseChanges(place, mask, set, unset);
                    break;
                default:
                    using (NewRef form = FormOf(field, value, mask, toDb: true, ignoreDefault: false))
                        Values.Set(set, place, form.Borrow());
                    break;
            }
        }
    }

    /// <summary>
    /// Returns the current meaning of a recorded change. A load may have removed or restored the value since then.
    /// </summary>
    static Change Outcome(BorrowedRef mark, BorrowedRef value)
    {
        Change change = ChangeLog.Read(mark);
        return value.IsNull ? Change.Deleted
            : change == Change.Deleted ? Change.Replaced
            : change;
    }

    /// <summary>Returns a value as plain data.</summary>
    internal static NewRef FormOf(Field field, BorrowedRef value, long mask, bool toDb, bool ignoreDefault) =>
        field.Type.IsContainer ? Of(value)!.Serialize(mask, toDb, ignoreDefault) : value.Own();

    internal override NewRef ListValues() => PyError.Check(CPython.PyDict_Values(Items.Ref));

    internal override void ClearContent() => Items.Clear();
}
