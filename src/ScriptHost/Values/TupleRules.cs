using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>Value tuples of any length, item by item.</summary>
sealed class TupleRules<T> : PyConverter<T>
    where T : struct, ITuple
{
    static readonly TupleItem[] items =
    [
        .. typeof(T)
            .GetGenericArguments()
            .Select(type => (TupleItem)Activator.CreateInstance(typeof(TupleItem<>).MakeGenericType(type))!),
    ];

    public override bool Fits(BorrowedRef value, bool exact)
    {
        if (!Kinds.Is(value, TypeFlags.TupleSubclass) || CPython.PyTuple_Size(value) != items.Length)
            return false;
        for (int i = 0; i < items.Length; i++)
            if (!items[i].Fits(CPython.PyTuple_GetItem(value, i)))
                return false;
        return true;
    }

    public override T Read(BorrowedRef value)
    {
        if (!Kinds.Is(value, TypeFlags.TupleSubclass) || CPython.PyTuple_Size(value) != items.Length)
            throw new PyMisfit(value, $"a tuple of {items.Length} items");
        var values = new object?[items.Length];
        for (int i = 0; i < values.Length; i++)
            values[i] = items[i].Read(CPython.PyTuple_GetItem(value, i));
        return (T)Activator.CreateInstance(typeof(T), values)!;
    }

    public override NewRef Write(T value)
    {
        NewRef tuple = PyError.Check(CPython.PyTuple_New(items.Length));
        try
        {
            for (int i = 0; i < items.Length; i++)
                CPython.PyTuple_SetItem(tuple.Borrow(), i, items[i].Write(value[i]).Steal());
            return tuple;
        }
        catch
        {
            tuple.Dispose();
            throw;
        }
    }
}

/// <summary>The rules of one item of a tuple, whose type is known only at run time.</summary>
abstract class TupleItem
{
    public abstract bool Fits(BorrowedRef value);

    public abstract object? Read(BorrowedRef value);

    public abstract NewRef Write(object? value);
}

sealed class TupleItem<T> : TupleItem
{
    public override bool Fits(BorrowedRef value) => TypeTraits<T>.CheckInside(value);

    public override object? Read(BorrowedRef value) => TypeTraits<T>.AsInside(value);

    public override NewRef Write(object? value) => TypeTraits<T>.From((T)value!);
}
