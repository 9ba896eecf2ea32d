using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>A dict whose keys all have the same type. The class attribute <c>__child__</c> defines its values.</summary>
[PyType("xfield.DynamicDict", CreatedByNew = true)]
public sealed partial class DynamicDict : KeyedContainer
{
    ElementDefinition elementDefinition;

    [Py("__len__")]
    int Count => Items.Count;

    [Py("__iter__")]
    NewRef Iterate() => CPython.PyObject_GetIter(Items.Ref);

    [Py("__getitem__")]
    NewRef GetItem(BorrowedRef key)
    {
        using NewRef convertedKey = ConvertKey(key);
        return PyError.Check(CPython.PyObject_GetItem(Items.Ref, convertedKey.Borrow()));
    }

    [Py("__setitem__")]
    void SetItem(BorrowedRef key, BorrowedRef value)
    {
        Field field = elementDefinition.Get(this);
        if (!field.Type.Accepts(value))
            throw CreateTypeError(key, field, value);
        using NewRef convertedKey = ConvertKey(key);
        bool isNew = Items.Find(convertedKey.Borrow()).IsNull;
        if (isNew)
            RegisterNewKey(convertedKey.Borrow());
        if (!SetValue(convertedKey.Borrow(), field, value))
            return;
        Events?.Fire(isNew ? DynamicDictEvent.AddItem : DynamicDictEvent.ChangeItem, convertedKey.Borrow());
        RecordValueChange(convertedKey.Borrow(), field);
    }

    [Py("__delitem__")]
    void DeleteItem(BorrowedRef key) => Pop(key).Dispose();

    [Py("__contains__")]
    bool Contains(BorrowedRef key)
    {
        using NewRef convertedKey = ConvertKey(key);
        return !Items.Find(convertedKey.Borrow()).IsNull;
    }

    [Py("__eq__")]
    bool IsEqual(BorrowedRef other) =>
        PythonValues.AreEqual(Content.Ref, FromValue(other) is DynamicDict dict ? dict.Content.Ref : other);

    [Py("get", Doc = "Returns the value of a key, or the default if the key does not exist.")]
    NewRef Get(BorrowedRef key, BorrowedRef @default = default)
    {
        using NewRef convertedKey = ConvertKey(key);
        BorrowedRef value = Items.Find(convertedKey.Borrow());
        return (value.IsNull ? @default.OrNone : value).Own();
    }

    [Py("setdefault", Doc = "Returns the value of a key. If the key does not exist, adds it with the default.")]
    NewRef SetDefault(BorrowedRef key, BorrowedRef @default = default)
    {
        if (!Contains(key))
            SetItem(key, @default.OrNone);
        return GetItem(key);
    }

    [Py("pop", Doc = "Removes a key and returns its value.")]
    NewRef Pop(BorrowedRef key, BorrowedRef @default = default)
    {
        using NewRef convertedKey = ConvertKey(key);
        using NewRef oldValue = RemoveValue(convertedKey.Borrow());
        if (oldValue.IsNull)
            return @default.IsNull ? GetItem(key) : @default.Own(); // a KeyError, or the default
        Events?.Fire(DynamicDictEvent.DelItem, convertedKey.Borrow(), oldValue.Borrow());
        Record(convertedKey.Borrow(), GetModes(elementDefinition.Get(this).Modes), Change.Deleted);
        return oldValue.Borrow().Own();
    }

    [Py("clear", Doc = "Removes all entries.")]
    void Clear()
    {
        using NewRef keys = Keys();
        for (nint i = 0; i < CPython.PyList_Size(keys.Borrow()); i++)
            Pop(CPython.PyList_GetItem(keys.Borrow(), i), Builtins.None).Dispose();
    }

    [Py("keys", Doc = "Returns the keys.")]
    NewRef Keys() => PyError.Check(CPython.PyDict_Keys(Items.Ref));

    [Py("values", Doc = "Returns the values.")]
    NewRef AllValues() => ListValues();

    [Py("items", Doc = "Returns the keys and values as tuples.")]
    NewRef AllItems() => PyError.Check(CPython.PyDict_Items(Items.Ref));

    [Py("copy")]
    static void Copy(PyArguments all) => throw CreateDisabledError("copy");

    [Py("update")]
    static void Update(PyArguments all) => throw CreateDisabledError("update");

    [Py("fromkeys")]
    static void FromKeys(PyArguments all) => throw CreateDisabledError("fromkeys");

    [Py("popitem")]
    static void PopItem(PyArguments all) => throw CreateDisabledError("popitem");

    static PyError CreateDisabledError(string method) => PyError.TypeError($"{method} is disable in dynamic dict");
}
