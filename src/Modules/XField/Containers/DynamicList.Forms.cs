using System.Globalization;
using Interpreter.Binding;
using Interpreter.CApi;

namespace Modules.XField;

partial class DynamicList
{
    internal override int ModesOf(int modes) => FieldModes.Inherit(modes, EffectiveModes);

    internal override bool ChangesAsAWhole => true;

    void RecordChange() => Record(Known.None, ModesOf(element.Of(this).Modes), Change.Replaced);

    /// <summary>
    /// Returns the object that the list stores for a value from a script. A container becomes a child of the list.
    /// </summary>
    NewRef Keep(BorrowedRef value)
    {
        Field field = element.Of(this);
        if (!field.Type.Accepts(value))
            throw PyError.TypeError(
                $"set dynamic list value with incorrect type, require({field.Type.Name}), give({Names.TypeOf(value)})"
            );
        if (field.Type is not ContainerType type)
            return value.Own();
        using NewRef kept = type.Keep(value);
        Adopt(Of(kept.Borrow())!, default, field.Modes);
        return kept.Borrow().Own();
    }

    /// <summary>Does the same for all values of an iterable and returns them as a Python list.</summary>
    NewRef KeepAll(BorrowedRef values)
    {
        using NewRef given = Values.ToList(values),
            kept = PyError.Check(CPython.PyList_New(0));
        try
        {
            for (nint i = 0; i < CPython.PyList_Size(given.Borrow()); i++)
            {
                using NewRef value = Keep(CPython.PyList_GetItem(given.Borrow(), i));
                PyError.Check(CPython.PyList_Append(kept.Borrow(), value.Borrow()));
            }
        }
        catch (PyError)
        {
            // If a value is invalid, the values before it are not added either.
            DismissAll(kept.Borrow());
            throw;
        }
        return kept.Borrow().Own();
    }

    void DismissAll(BorrowedRef values)
    {
        for (nint i = 0; i < CPython.PyList_Size(values); i++)
            Dismiss(CPython.PyList_GetItem(values, i));
    }

    internal override NewRef ListValues() => Values.ToList(Content.Ref);

    /// <summary>
    /// Returns the index of a child. Throws an IndexError if the child is missing, because the interpreter empties a list while
    /// it sorts it.
    /// </summary>
    internal override string NameOf(ComplexDataType child)
    {
        int index = 0;
        while (Of(PySequence.Item(Content.Ref, index)) != child)
            index++;
        return index.ToString(CultureInfo.InvariantCulture);
    }

    internal override void ClearContent() => Content.CallMethod("clear");

    internal override bool IsBlank => Count == 0;

    internal override void LetGo(BorrowedRef key, BorrowedRef old) => DismissAll(old);

    internal override void Restore(BorrowedRef key, BorrowedRef old)
    {
        using NewRef loaded = ListValues();
        Fill(old);
        DismissAll(loaded.Borrow());
    }

    void Fill(BorrowedRef values)
    {
        ClearContent();
        Content.CallMethod("extend", values);
    }

    public override NewRef Serialize(long mask, bool toDb, bool ignoreDefault)
    {
        using NewRef form = PyError.Check(CPython.PyList_New(0)),
            values = ListValues();
        Field field = element.Of(this);
        if ((ModesOf(field.Modes) & mask) != 0)
            for (nint i = 0; i < CPython.PyList_Size(values.Borrow()); i++)
            {
                BorrowedRef value = CPython.PyList_GetItem(values.Borrow(), i);
                using NewRef part = KeyedContainer.FormOf(field, value, mask, toDb, ignoreDefault);
                PyError.Check(CPython.PyList_Append(form.Borrow(), part.Borrow()));
            }
        return form.Borrow().Own();
    }

    internal override NewRef WriteSyncChanges(long mask) => Serialize(mask, toDb: false, ignoreDefault: false);

    internal override void Load(BorrowedRef data, Loading loading)
    {
        if (!Values.IsList(data))
            throw PyError.TypeError($"dynamic list({ClassName}) unserialize data muse be a list obj, give({Names.TypeOf(data)})");
        using NewRef given = Values.ToList(data),
            loaded = PyError.Check(CPython.PyList_New(0)),
            old = ListValues();
        try
        {
            for (nint i = 0; i < CPython.PyList_Size(given.Borrow()); i++)
            {
                using NewRef value = LoadValue(CPython.PyList_GetItem(given.Borrow(), i), loading);
                PyError.Check(CPython.PyList_Append(loaded.Borrow(), value.Borrow()));
            }
        }
        catch
        {
            DismissAll(loaded.Borrow());
            throw;
        }
        loading.Note(this, default, old.Borrow());
        Fill(loaded.Borrow());
        loading.Tell(Events, DynamicDictEvent.AnyChange, Known.None);
    }

    NewRef LoadValue(BorrowedRef data, Loading loading)
    {
        Field field = element.Of(this);
        if (field.Type is not ContainerType type)
            return Keep(data);
        using NewRef made = Make(type, data, loading.FromDb);
        Adopt(Of(made.Borrow())!, default, field.Modes);
        loading.TellInitialised(made.Borrow());
        return made.Borrow().Own();
    }
}
