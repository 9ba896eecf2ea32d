using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

partial class DynamicDict
{
    internal override int GetModes(int modes) => FieldModes.Inherit(modes, EffectiveModes);

    internal override Field GetDefinition(BorrowedRef key) => elementDefinition.Get(this);

    internal override BorrowedRef GetCurrentValue(BorrowedRef key, Field field) => Items.Find(key);

    internal override PyError CreateTypeError(BorrowedRef key, Field field, BorrowedRef data) =>
        PyError.TypeError(
            $"set dynamic dict value with incorrect type, require({field.Type.Name}), give({DisplayNames.OfValueType(data)})"
        );

    public override NewRef Serialize(long mask, bool toDb, bool ignoreDefault)
    {
        using NewRef result = PyError.Check(CPython.PyDict_New());
        Field field = elementDefinition.Get(this);
        if ((GetModes(field.Modes) & mask) != 0)
            foreach (var (key, value) in Items.EntriesCopy)
            {
                using NewRef serializedValue = SerializeValue(field, value, mask, toDb, ignoreDefault);
                using NewRef name = toDb ? PyError.Check(CPython.PyObject_Str(key)) : key.Own();
                PythonValues.Set(result.Borrow(), name.Borrow(), serializedValue.Borrow());
            }
        return result.Borrow().Own();
    }

    internal override void Load(BorrowedRef data, DataLoad load)
    {
        if (!PythonValues.IsDict(data))
            throw PyError.TypeError("unserialize data must be a dict obj");
        BorrowedRef replacedItems = PythonValues.Find(data, "$set"u8),
            deletedKeys = PythonValues.Find(data, "$del"u8);
        if (!replacedItems.IsNull && !PythonValues.IsDict(replacedItems))
            throw PyError.TypeError("unserialize data $set must be a dict obj");
        if (!deletedKeys.IsNull && !PythonValues.IsList(deletedKeys))
            throw PyError.TypeError("unserialize data $del must be a list obj");
        if (!deletedKeys.IsNull)
            DeleteKeys(deletedKeys, load);
        if (!replacedItems.IsNull)
            LoadItems(replacedItems, replaceContainers: true, load);
        LoadItems(data, replaceContainers: false, load);
        load.AddEvent(Events, DynamicDictEvent.AnyChange, Builtins.None);
    }

    void LoadItems(BorrowedRef data, bool replaceContainers, DataLoad load)
    {
        foreach (var (name, value) in new CopiedEntries(data))
        {
            if (!replaceContainers && (PythonValues.IsAsciiText(name, "$set"u8) || PythonValues.IsAsciiText(name, "$del"u8)))
                continue;
            using NewRef key = LoadKey(name, load.FromDb);
            bool isNew = Items.Find(key.Borrow()).IsNull;
            if (isNew)
                RegisterNewKey(key.Borrow());
            if (LoadValue(key.Borrow(), elementDefinition.Get(this), value, replaceContainers, load))
                load.AddEvent(Events, isNew ? DynamicDictEvent.AddItem : DynamicDictEvent.ChangeItem, key.Borrow());
        }
    }

    void DeleteKeys(BorrowedRef keys, DataLoad load)
    {
        for (nint i = 0; i < CPython.PyList_Size(keys); i++)
        {
            using NewRef key = LoadKey(CPython.PyList_GetItem(keys, i), load.FromDb);
            BorrowedRef oldValue = Items.Find(key.Borrow());
            if (oldValue.IsNull)
                continue;
            load.AddEvent(Events, DynamicDictEvent.DelItem, key.Borrow(), oldValue);
            load.StorePreviousValue(this, key.Borrow(), oldValue);
            Items.Remove(key.Borrow());
        }
    }
}
