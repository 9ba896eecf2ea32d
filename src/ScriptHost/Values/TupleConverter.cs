/*
 * Converts between Python tuples and C# value tuples item by item, using the traits of the generic
 * arguments in order. Matches and Read both require a Python tuple of exactly the right length, so
 * a list is rejected.
 */
using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Interpreter.CApi;

namespace ScriptHost;

/// <summary>Converts value tuples with up to seven items.</summary>
sealed class TupleConverter<T> : PyConverter<T>
    where T : struct, ITuple
{
    /// <summary>
    /// Computed once per tuple type. An eighth type argument would be a nested tuple, and its
    /// position would no longer agree with the flat index used in Write.
    /// </summary>
    static readonly TypeTraits[] itemTraits = [.. typeof(T).GetGenericArguments().Select(TypeTraits.Of)];

    public override bool Matches(BorrowedRef value, bool exact)
    {
        if (!TypeChecks.Is(value, TypeFlags.TupleSubclass) || CPython.PyTuple_Size(value) != itemTraits.Length)
            return false;
        for (int i = 0; i < itemTraits.Length; i++)
            if (!itemTraits[i].CheckItem(CPython.PyTuple_GetItem(value, i)))
                return false;
        return true;
    }

    public override T Read(BorrowedRef value)
    {
        if (!TypeChecks.Is(value, TypeFlags.TupleSubclass) || CPython.PyTuple_Size(value) != itemTraits.Length)
            throw new PyTypeMismatchException(value, $"a tuple of {itemTraits.Length} items");
        var values = new object?[itemTraits.Length];
        for (int i = 0; i < values.Length; i++)
            values[i] = itemTraits[i].AsItem(CPython.PyTuple_GetItem(value, i));
        return (T)Activator.CreateInstance(typeof(T), values)!;
    }

    public override NewRef Write(T value)
    {
        NewRef tuple = PyError.Check(CPython.PyTuple_New(itemTraits.Length));
        try
        {
            // PyTuple_SetItem takes over the item's reference, so only the tuple needs disposing
            // if a later item fails.
            for (int i = 0; i < itemTraits.Length; i++)
                CPython.PyTuple_SetItem(tuple.Borrow(), i, itemTraits[i].From(value[i]).Steal());
            return tuple;
        }
        catch
        {
            tuple.Dispose();
            throw;
        }
    }
}
