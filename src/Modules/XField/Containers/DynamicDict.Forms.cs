using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

partial class DynamicDict
{
    internal override int ModesOf(int modes) => FieldModes.Inherit(modes, EffectiveModes);

    internal override Field DefinitionAt(BorrowedRef key) => element.Of(this);

    internal override BorrowedRef Current(BorrowedRef key, Field field) => Items.Find(key);

    internal override PyError Misfit(BorrowedRef key, Field field, BorrowedRef data) =>
        PyError.TypeError($"set dynamic dict value with incorrect type, require({field.Type.Name}), give({Names.TypeOf(data)})");

    public override NewRef Serialize(long mask, bool toDb, bool ignoreDefault)
    {
        using NewRef form = PyError.Check(CPython.PyDict_New());
        Field field = element.Of(this);
        if ((ModesOf(field.Modes) & mask) != 0)
            foreach (var (key, value) in Items.Entries)
            {
                using NewRef part = FormOf(field, value, mask, toDb, ignoreDefault);
                using NewRef name = toDb ? PyError.Check(CPython.PyObject_Str(key)) : key.Own();
                Values.Set(form.Borrow(), name.Borrow(), part.Borrow());
            }
        return form.Borrow().Own();
    }

    internal override void Load(BorrowedRef data, bool isInit, bool fromDb)
    {
        if (!Values.IsDict(data))
            throw PyError.TypeError("unserialize data must be a dict obj");
        BorrowedRef replaced = Values.Find(data, "$set"u8),
            deleted = Values.Find(data, "$del"u8);
        if (!replaced.IsNull && !Values.IsDict(replaced))
            throw PyError.TypeError("unserialize data $set must be a dict obj");
        if (!deleted.IsNull && !Values.IsList(deleted))
            throw PyError.TypeError("unserialize data $del must be a list obj");
        using PendingEvents? pending = HoldEvents(isInit);
        if (!deleted.IsNull)
            DeleteKeys(deleted, fromDb, pending);
        if (!replaced.IsNull)
            LoadItems(replaced, whole: true, isInit, fromDb, pending);
        LoadItems(data, whole: false, isInit, fromDb, pending);
        pending?.Add(DynamicDictEvent.AnyChange, Known.None);
        pending?.Fire();
    }

    void LoadItems(BorrowedRef data, bool whole, bool isInit, bool fromDb, PendingEvents? pending)
    {
        foreach (var (name, value) in new CopiedEntries(data))
        {
            if (!whole && (Values.IsText(name, "$set"u8) || Values.IsText(name, "$del"u8)))
                continue;
            using NewRef key = LoadKey(name, fromDb);
            bool isNew = Items.Find(key.Borrow()).IsNull;
            if (isNew)
                Admit(key.Borrow());
            if (LoadValue(key.Borrow(), element.Of(this), value, whole, isInit, fromDb))
                pending?.Add(isNew ? DynamicDictEvent.AddItem : DynamicDictEvent.ChangeItem, key.Borrow());
        }
    }

    void DeleteKeys(BorrowedRef names, bool fromDb, PendingEvents? pending)
    {
        for (nint i = 0; i < CPython.PyList_Size(names); i++)
        {
            using NewRef key = LoadKey(CPython.PyList_GetItem(names, i), fromDb);
            using NewRef old = Take(key.Borrow());
            if (!old.IsNull)
                pending?.Add(DynamicDictEvent.DelItem, key.Borrow(), old.Borrow());
        }
    }
}
