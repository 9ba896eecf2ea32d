using System.Globalization;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

partial class DynamicList
{
    internal override int GetModes(int modes) => FieldModes.Inherit(modes, EffectiveModes);

    internal override bool RequiresFullUpdate => true;

    void RecordChange() => Record(Builtins.None, GetModes(elementDefinition.Get(this).Modes), Change.Replaced);

    /// <summary>
    /// Returns the object that the list stores for a value from a script. A container becomes a child of the list.
    /// </summary>
    NewRef StoreValue(BorrowedRef value)
    {
        Field field = elementDefinition.Get(this);
        if (!field.Type.Accepts(value))
            throw PyError.TypeError(
                $"set dynamic list value with incorrect type, require({field.Type.Name}), give({DisplayNames.OfValueType(value)})"
            );
        if (field.Type is not ContainerType type)
            return value.Own();
        using NewRef storedValue = type.GetStoredObject(value);
        AddChild(FromValue(storedValue.Borrow())!, default, field.Modes);
        return storedValue.Borrow().Own();
    }

    /// <summary>Returns a Python list with the objects that the list stores for the values of an iterable.</summary>
    NewRef StoreValues(BorrowedRef values)
    {
        using NewRef source = PythonValues.ToList(values),
            storedValues = PyError.Check(CPython.PyList_New(0));
        try
        {
            for (nint i = 0; i < CPython.PyList_Size(source.Borrow()); i++)
            {
                using NewRef value = StoreValue(CPython.PyList_GetItem(source.Borrow(), i));
                PyError.Check(CPython.PyList_Append(storedValues.Borrow(), value.Borrow()));
            }
        }
        catch (PyError)
        {
            // If a value is invalid, the values before it are not added either.
            ReleaseChildren(storedValues.Borrow());
            throw;
        }
        return storedValues.Borrow().Own();
    }

    void ReleaseChildren(BorrowedRef values)
    {
        for (nint i = 0; i < CPython.PyList_Size(values); i++)
            ReleaseChild(CPython.PyList_GetItem(values, i));
    }

    internal override NewRef ListValues() => PythonValues.ToList(Content.Ref);

    /// <summary>
    /// Returns the index of a child. Throws an IndexError while the interpreter sorts the list, because the list is empty
    /// during that time.
    /// </summary>
    internal override string GetChildName(ComplexDataType child)
    {
        int index = 0;
        while (FromValue(PySequence.Item(Content.Ref, index)) != child)
            index++;
        return index.ToString(CultureInfo.InvariantCulture);
    }

    internal override void ClearContent() => Content.CallMethod("clear");

    internal override bool IsBlank => Count == 0;

    internal override void ReleaseReplacedValue(BorrowedRef key, BorrowedRef oldValues) => ReleaseChildren(oldValues);

    internal override void Restore(BorrowedRef key, BorrowedRef oldValues)
    {
        using NewRef loadedValues = ListValues();
        SetContent(oldValues);
        ReleaseChildren(loadedValues.Borrow());
    }

    void SetContent(BorrowedRef values)
    {
        ClearContent();
        Content.CallMethod("extend", values);
    }

    public override NewRef Serialize(long mask, bool toDb, bool ignoreDefault)
    {
        using NewRef result = PyError.Check(CPython.PyList_New(0)),
            values = ListValues();
        Field field = elementDefinition.Get(this);
        if ((GetModes(field.Modes) & mask) != 0)
            for (nint i = 0; i < CPython.PyList_Size(values.Borrow()); i++)
            {
                BorrowedRef value = CPython.PyList_GetItem(values.Borrow(), i);
                using NewRef serializedValue = KeyedContainer.SerializeValue(field, value, mask, toDb, ignoreDefault);
                PyError.Check(CPython.PyList_Append(result.Borrow(), serializedValue.Borrow()));
            }
        return result.Borrow().Own();
    }

    internal override NewRef WriteSyncChanges(long mask) => Serialize(mask, toDb: false, ignoreDefault: false);

    internal override void Load(BorrowedRef data, DataLoad load)
    {
        if (!PythonValues.IsList(data))
            throw PyError.TypeError(
                $"dynamic list({ClassName}) unserialize data muse be a list obj, give({DisplayNames.OfValueType(data)})"
            );
        using NewRef source = PythonValues.ToList(data),
            loadedValues = PyError.Check(CPython.PyList_New(0)),
            oldValues = ListValues();
        try
        {
            for (nint i = 0; i < CPython.PyList_Size(source.Borrow()); i++)
            {
                using NewRef value = LoadValue(CPython.PyList_GetItem(source.Borrow(), i), load);
                PyError.Check(CPython.PyList_Append(loadedValues.Borrow(), value.Borrow()));
            }
        }
        catch
        {
            ReleaseChildren(loadedValues.Borrow());
            throw;
        }
        load.StorePreviousValue(this, default, oldValues.Borrow());
        SetContent(loadedValues.Borrow());
        load.AddEvent(Events, DynamicDictEvent.AnyChange, Builtins.None);
    }

    NewRef LoadValue(BorrowedRef data, DataLoad load)
    {
        Field field = elementDefinition.Get(this);
        if (field.Type is not ContainerType type)
            return StoreValue(data);
        using NewRef container = Create(type, data, load.FromDb);
        AddChild(FromValue(container.Borrow())!, default, field.Modes);
        load.ScheduleInitHook(container.Borrow());
        return container.Borrow().Own();
    }
}
