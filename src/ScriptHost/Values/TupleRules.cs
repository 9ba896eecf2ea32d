using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>Converts value tuples of any length.</summary>
sealed class TupleRules<T> : PyConverter<T>
    where T : struct, ITuple
{
    static readonly TypeTraits[] items = [.. typeof(T).GetGenericArguments().Select(TypeTraits.Of)];

    public override bool Fits(BorrowedRef value, bool exact)
    {
        if (!Kinds.Is(value, TypeFlags.TupleSubclass) || CPython.PyTuple_Size(value) != items.Length)
            return false;
        for (int i = 0; i < items.Length; i++)
            if (!items[i].CheckInside(CPython.PyTuple_GetItem(value, i)))
                return false;
        return true;
    }

    public override T Read(BorrowedRef value)
    {
        if (!Kinds.Is(value, TypeFlags.TupleSubclass) || CPython.PyTuple_Size(value) != items.Length)
            throw new PyMisfit(value, $"a tuple of {items.Length} items");
        var values = new object?[items.Length];
        for (int i = 0; i < values.Length; i++)
            values[i] = items[i].AsInside(CPython.PyTuple_GetItem(value, i));
        return (T)Activator.CreateInstance(typeof(T), values)!;
    }

    public override NewRef Write(T value)
    {
        NewRef tuple = PyError.Check(CPython.PyTuple_New(items.Length));
        try
        {
            for (int i = 0; i < items.Length; i++)
                CPython.PyTuple_SetItem(tuple.Borrow(), i, items[i].From(value[i]).Steal());
            return tuple;
        }
        catch
        {
            tuple.Dispose();
            throw;
        }
    }
}
