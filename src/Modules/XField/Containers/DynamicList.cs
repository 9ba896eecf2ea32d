using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

/// <summary>
/// A list whose elements are defined by the class attribute <c>__child__</c>. After any change the entire list is sent.
/// </summary>
[PyType("xfield.DynamicList", CreatedByNew = true)]
public sealed partial class DynamicList : ComplexDataType
{
    ElementDefinition elementDefinition;

    public DynamicList()
        : base(PyObject.FromOwned(PyError.Check(CPython.PyList_New(0)))!) { }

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
    bool IsEqual(BorrowedRef other) =>
        PythonValues.AreEqual(Content.Ref, FromValue(other) is DynamicList list ? list.Content.Ref : other);

    [Py("index", Doc = "Returns the index of a value.")]
    int Index(BorrowedRef value) => Content.CallMethod<int>("index", value);

    [Py("count", Doc = "Returns the number of times that a value occurs.")]
    int CountOf(BorrowedRef value) => Content.CallMethod<int>("count", value);

    /// <param name="at">An index, or a slice, for which a plain list is returned.</param>
    [Py("__getitem__")]
    NewRef GetItem(BorrowedRef at) => PyError.Check(CPython.PyObject_GetItem(Content.Ref, at));

    [Py("__setitem__")]
    void SetItem(BorrowedRef at, BorrowedRef value)
    {
        using NewRef oldValue = GetItem(at);
        if (!TypeChecks.IsInteger(at))
            SetSlice(at, oldValue.Borrow(), value);
        else
        {
            bool isContainer = elementDefinition.Get(this).Type.IsContainer;
            if (oldValue.Borrow() == value || (!isContainer && PythonValues.AreEqual(oldValue.Borrow(), value)))
                return;
            using NewRef storedValue = StoreValue(value);
            PyError.Check(CPython.PyObject_SetItem(Content.Ref, at, storedValue.Borrow()));
            ReleaseChild(oldValue.Borrow());
        }
        RecordChange();
    }

    void SetSlice(BorrowedRef slice, BorrowedRef oldValues, BorrowedRef values)
    {
        using NewRef storedValues = StoreValues(values);
        if (CPython.PyObject_SetItem(Content.Ref, slice, storedValues.Borrow()) < 0)
        {
            var error = PyError.TakePending();
            ReleaseChildren(storedValues.Borrow());
            throw error;
        }
        ReleaseChildren(oldValues);
    }

    [Py("__delitem__")]
    void DeleteItem(BorrowedRef at)
    {
        using NewRef oldValue = GetItem(at);
        PyError.Check(CPython.PyObject_DelItem(Content.Ref, at));
        if (TypeChecks.IsInteger(at))
            ReleaseChild(oldValue.Borrow());
        else
            ReleaseChildren(oldValue.Borrow());
        RecordChange();
    }

    [Py("append", Doc = "Adds a value at the end.")]
    void Append(BorrowedRef value) => Insert(Count, value);

    [Py("insert", Doc = "Inserts a value at an index.")]
    void Insert(int index, BorrowedRef value)
    {
        using NewRef storedValue = StoreValue(value);
        PyError.Check(CPython.PyList_Insert(Content.Ref, index, storedValue.Borrow()));
        RecordChange();
    }

    [Py("extend", Doc = "Adds values at the end.")]
    void Extend(BorrowedRef values)
    {
        using NewRef storedValues = StoreValues(values);
        Content.CallMethod("extend", storedValues.Borrow());
        RecordChange();
    }

    [Py("__iadd__")]
    DynamicList ExtendInPlace(BorrowedRef values)
    {
        Extend(values);
        return this;
    }

    [Py("pop", Doc = "Removes a value by its index and returns it.")]
    NewRef Pop(int index = -1)
    {
        using NewRef pythonIndex = ToPython.Value(index);
        NewRef value = GetItem(pythonIndex.Borrow());
        DeleteItem(pythonIndex.Borrow());
        return value;
    }

    [Py("remove", Doc = "Removes the first occurrence of a value.")]
    void Remove(BorrowedRef value) => Pop(Index(value)).Dispose();

    [Py("clear", Doc = "Removes all values.")]
    void Clear()
    {
        using NewRef oldValues = ListValues();
        ClearContent();
        ReleaseChildren(oldValues.Borrow());
        RecordChange();
    }

    [Py("reverse", Doc = "Reverses the order of the values.")]
    void Reverse()
    {
        Content.CallMethod("reverse");
        RecordChange();
    }

    [Py("sort", Doc = "Sorts the values.")]
    void Sort(BorrowedRef key = default, bool reverse = false)
    {
        using PyObject sortMethod = Content.Get("sort");
        using NewRef noArguments = PyError.Check(CPython.PyTuple_New(0)),
            options = PyValue.Dict(("key", key.OrNone), ("reverse", reverse)).Detach();
        PyError.Check(CPython.PyObject_Call(sortMethod.Ref, noArguments.Borrow(), options.Borrow())).Dispose();
        RecordChange();
    }
}
