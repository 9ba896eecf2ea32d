using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// A list whose elements are defined by the class attribute <c>__child__</c>. After any change the entire list is sent.
/// </summary>
[PyType("xfield.DynamicList", MadeByNew = true)]
public sealed partial class DynamicList : ComplexDataType
{
    ElementDefinition element;

    public DynamicList()
        : base(PyObject.Take(PyError.Check(CPython.PyList_New(0)))!) { }

    [Py("__len__")]
    int Count => (int)CPython.PyList_Size(Content.Ref);

    [Py("__iter__")]
    NewRef Iterate() => CPython.PyObject_GetIter(Content.Ref);

    [Py("__reversed__")]
    NewRef IterateBack()
    {
        using PyObject values = Content.CallMethod<PyObject>("__reversed__");
        return values.Ref.Own();
    }

    [Py("__contains__")]
    bool Contains(BorrowedRef value) => Content.CallMethod<bool>("__contains__", value);

    [Py("__eq__")]
    bool IsEqual(BorrowedRef other) => Values.Equal(Content.Ref, Of(other) is DynamicList list ? list.Content.Ref : other);

    [Py("index", Doc = "The place of a value.")]
    int Index(BorrowedRef value) => Content.CallMethod<int>("index", value);

    [Py("count", Doc = "How often a value is in it.")]
    int CountOf(BorrowedRef value) => Content.CallMethod<int>("count", value);

    /// <param name="at">An index, or a slice, for which a plain list is returned.</param>
    [Py("__getitem__")]
    NewRef GetItem(BorrowedRef at) => PyError.Check(CPython.PyObject_GetItem(Content.Ref, at));

    [Py("__setitem__")]
    void SetItem(BorrowedRef at, BorrowedRef value)
    {
        using NewRef old = GetItem(at);
        if (!Kinds.IsInteger(at))
            SetSlice(at, old.Borrow(), value);
        else
        {
            bool isContainer = element.Of(this).Type.IsContainer;
            if (old.Borrow() == value || (!isContainer && Values.Equal(old.Borrow(), value)))
                return;
            using NewRef kept = Keep(value);
            PyError.Check(CPython.PyObject_SetItem(Content.Ref, at, kept.Borrow()));
            Dismiss(old.Borrow());
        }
        RecordChange();
    }

    void SetSlice(BorrowedRef slice, BorrowedRef old, BorrowedRef values)
    {
        using NewRef kept = KeepAll(values);
        if (CPython.PyObject_SetItem(Content.Ref, slice, kept.Borrow()) < 0)
        {
            var misfit = PyError.TakePending();
            DismissAll(kept.Borrow());
            throw misfit;
        }
        DismissAll(old);
    }

    [Py("__delitem__")]
    void DeleteItem(BorrowedRef at)
    {
        using NewRef old = GetItem(at);
        PyError.Check(CPython.PyObject_DelItem(Content.Ref, at));
        if (Kinds.IsInteger(at))
            Dismiss(old.Borrow());
        else
            DismissAll(old.Borrow());
        RecordChange();
    }

    [Py("append", Doc = "Adds a value at the end.")]
    void Append(BorrowedRef value) => Insert(Count, value);

    [Py("insert", Doc = "Adds a value at a place.")]
    void Insert(int index, BorrowedRef value)
    {
        using NewRef kept = Keep(value);
        PyError.Check(CPython.PyList_Insert(Content.Ref, index, kept.Borrow()));
        RecordChange();
    }

    [Py("extend", Doc = "Adds values at the end.")]
    void Extend(BorrowedRef values)
    {
        using NewRef kept = KeepAll(values);
        Content.CallMethod("extend", kept.Borrow());
        RecordChange();
    }

    [Py("__iadd__")]
    DynamicList ExtendInPlace(BorrowedRef values)
    {
        Extend(values);
        return this;
    }

    [Py("pop", Doc = "Takes a value out and returns it.")]
    NewRef Pop(int index = -1)
    {
        using NewRef at = ToPython.Value(index);
        NewRef value = GetItem(at.Borrow());
        DeleteItem(at.Borrow());
        return value;
    }

    [Py("remove", Doc = "Takes a value out.")]
    void Remove(BorrowedRef value) => Pop(Index(value)).Dispose();

    [Py("clear", Doc = "Takes everything out.")]
    void Clear()
    {
        using NewRef old = ListValues();
        ClearContent();
        DismissAll(old.Borrow());
        RecordChange();
    }

    [Py("reverse", Doc = "Turns the order round.")]
    void Reverse()
    {
        Content.CallMethod("reverse");
        RecordChange();
    }

    [Py("sort", Doc = "Puts the values in order.")]
    void Sort(BorrowedRef key = default, bool reverse = false)
    {
        using PyObject sort = Content.Get("sort");
        using NewRef none = PyError.Check(CPython.PyTuple_New(0)),
            how = PyValue.Dict(("key", key.OrNone), ("reverse", reverse)).Take();
        PyError.Check(CPython.PyObject_Call(sort.Ref, none.Borrow(), how.Borrow())).Dispose();
        RecordChange();
    }
}
