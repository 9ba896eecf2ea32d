using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>A dict whose keys all have the same type. The class attribute <c>__child__</c> defines its values.</summary>
[PyType("xfield.DynamicDict", MadeByNew = true)]
public sealed partial class DynamicDict : KeyedContainer
{
    ElementDefinition element;

    [Py("__len__")]
    int Count => Items.Count;

    [Py("__iter__")]
    NewRef Iterate() => CPython.PyObject_GetIter(Items.Ref);

    [Py("__getitem__")]
    NewRef GetItem(BorrowedRef key)
    {
        using NewRef own = KeyOf(key);
        return PyError.Check(CPython.PyObject_GetItem(Items.Ref, own.Borrow()));
    }

    [Py("__setitem__")]
    void SetItem(BorrowedRef key, BorrowedRef value)
    {
        Field field = element.Of(this);
        if (!field.Type.Accepts(value))
            throw Misfit(key, field, value);
        using NewRef own = KeyOf(key);
        bool isNew = Items.Find(own.Borrow()).IsNull;
        if (isNew)
            Admit(own.Borrow());
        if (!Put(own.Borrow(), field, value))
            return;
        Events?.Fire(isNew ? DynamicDictEvent.AddItem : DynamicDictEvent.ChangeItem, own.Borrow());
        RecordPut(own.Borrow(), field);
    }

    [Py("__delitem__")]
    void DeleteItem(BorrowedRef key) => Pop(key).Dispose();

    [Py("__contains__")]
    bool Contains(BorrowedRef key)
    {
        using NewRef own = KeyOf(key);
        return !Items.Find(own.Borrow()).IsNull;
    }

    [Py("__eq__")]
    bool IsEqual(BorrowedRef other) => Values.Equal(Content.Ref, Of(other) is DynamicDict dict ? dict.Content.Ref : other);

    [Py("get", Doc = "The value of a key, or else the default.")]
    NewRef Get(BorrowedRef key, BorrowedRef @default = default)
    {
        using NewRef own = KeyOf(key);
        BorrowedRef value = Items.Find(own.Borrow());
        return (value.IsNull ? @default.OrNone : value).Own();
    }

    [Py("setdefault", Doc = "The value of a key, which is the default when there was none.")]
    NewRef SetDefault(BorrowedRef key, BorrowedRef @default = default)
    {
        if (!Contains(key))
            SetItem(key, @default.OrNone);
        return GetItem(key);
    }

    [Py("pop", Doc = "Takes a key out and returns its value.")]
    NewRef Pop(BorrowedRef key, BorrowedRef @default = default)
    {
        using NewRef own = KeyOf(key);
        using NewRef old = Take(own.Borrow());
        if (old.IsNull)
            return @default.IsNull ? GetItem(key) : @default.Own(); // a KeyError, or the default
        Events?.Fire(DynamicDictEvent.DelItem, own.Borrow(), old.Borrow());
        Record(own.Borrow(), ModesOf(element.Of(this).Modes), Change.Deleted);
        return old.Borrow().Own();
    }

    [Py("clear", Doc = "Takes everything out.")]
    void Clear()
    {
        using NewRef keys = Keys();
        for (nint i = 0; i < CPython.PyList_Size(keys.Borrow()); i++)
            Pop(CPython.PyList_GetItem(keys.Borrow(), i), Known.None).Dispose();
    }

    [Py("keys", Doc = "The keys.")]
    NewRef Keys() => PyError.Check(CPython.PyDict_Keys(Items.Ref));

    [Py("values", Doc = "The values.")]
    NewRef AllValues() => ListValues();

    [Py("items", Doc = "The keys with their values.")]
    NewRef AllItems() => PyError.Check(CPython.PyDict_Items(Items.Ref));

    [Py("copy")]
    static void Copy(PyArguments all) => throw Disabled("copy");

    [Py("update")]
    static void Update(PyArguments all) => throw Disabled("update");

    [Py("fromkeys")]
    static void FromKeys(PyArguments all) => throw Disabled("fromkeys");

    [Py("popitem")]
    static void PopItem(PyArguments all) => throw Disabled("popitem");

    static PyError Disabled(string method) => PyError.TypeError($"{method} is disable in dynamic dict");
}
