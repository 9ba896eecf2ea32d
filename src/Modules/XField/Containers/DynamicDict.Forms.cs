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
            foreach (var (key, value) in Items.Copy)
            {
                using NewRef part = FormOf(field, value, mask, toDb, ignoreDefault);
                using NewRef name = toDb ? PyError.Check(CPython.PyObject_Str(key)) : key.Own();
                Values.Set(form.Borrow(), name.Borrow(), part.Borrow());
            }
        return form.Borrow().Own();
    }

    internal override void Load(BorrowedRef data, Loading loading)
    {
        if (!Values.IsDict(data))
            throw PyError.TypeError("unserialize data must be a dict obj");
        BorrowedRef replaced = Values.Find(data, "$set"u8),
            deleted = Values.Find(data, "$del"u8);
        if (!replaced.IsNull && !Values.IsDict(replaced))
            throw PyError.TypeError("unserialize data $set must be a dict obj");
        if (!deleted.IsNull && !Values.IsList(deleted))
            throw PyError.TypeError("unserialize data $del must be a list obj");
        if (!deleted.IsNull)
            DeleteKeys(deleted, loading);
        if (!replaced.IsNull)
            LoadItems(replaced, whole: true, loading);
        LoadItems(data, whole: false, loading);
        loading.Tell(Events, DynamicDictEvent.AnyChange, Known.None);
    }

    void LoadItems(BorrowedRef data, bool whole, Loading loading)
    {
        foreach (var (name, value) in new CopiedEntries(data))
        {
            if (!whole && (Values.IsText(name, "$set"u8) || Values.IsText(name, "$del"u8)))
                continue;
            using NewRef key = LoadKey(name, loading.FromDb);
            bool isNew = Items.Find(key.Borrow()).IsNull;
            if (isNew)
                Admit(key.Borrow());
            if (LoadValue(key.Borrow(), element.Of(this), value, whole, loading))
                loading.Tell(Events, isNew ? DynamicDictEvent.AddItem : DynamicDictEvent.ChangeItem, key.Borrow());
        }
    }

    void DeleteKeys(BorrowedRef names, Loading loading)
    {
        for (nint i = 0; i < CPython.PyList_Size(names); i++)
        {
            using NewRef key = LoadKey(CPython.PyList_GetItem(names, i), loading.FromDb);
            BorrowedRef old = Items.Find(key.Borrow());
            if (old.IsNull)
                continue;
            loading.Tell(Events, DynamicDictEvent.DelItem, key.Borrow(), old);
            loading.Note(this, key.Borrow(), old);
            Items.Remove(key.Borrow());
        }
    }
}
