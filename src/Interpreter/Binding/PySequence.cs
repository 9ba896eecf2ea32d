using Interpreter.CApi;

namespace Interpreter.Binding;

/// <summary>Reads the items of a list or tuple without copying.</summary>
public static class PySequence
{
    public static bool Is(BorrowedRef value) => TypeChecks.Is(value, TypeFlags.ListSubclass | TypeFlags.TupleSubclass);

    public static nint Count(BorrowedRef sequence) =>
        TypeChecks.Is(sequence, TypeFlags.ListSubclass) ? CPython.PyList_Size(sequence) : CPython.PyTuple_Size(sequence);

    public static BorrowedRef Item(BorrowedRef sequence, nint index)
    {
        BorrowedRef item = TypeChecks.Is(sequence, TypeFlags.ListSubclass)
            ? CPython.PyList_GetItem(sequence, index)
            : CPython.PyTuple_GetItem(sequence, index);
        return item.IsNull ? throw PyError.TakePending() : item;
    }
}
