using System.Runtime.InteropServices;

namespace Interpreter.CApi;

// The C API for types.
public static unsafe partial class CPython
{
    [DllImport(Library)]
    public static extern NewRef PyType_FromSpecWithBases(TypeSpec* spec, BorrowedRef bases);

    [DllImport(Library), SuppressGCTransition]
    public static extern ulong PyType_GetFlags(BorrowedRef type);

    [DllImport(Library), SuppressGCTransition]
    public static extern int PyType_IsSubtype(BorrowedRef type, BorrowedRef of);

    [DllImport(Library)]
    public static extern nint PyType_GetSlot(BorrowedRef type, int slot);

    /// <summary>Returns an attribute of a type or its base classes without binding it, or null without a pending error.</summary>
    [DllImport(Library), SuppressGCTransition]
    public static extern BorrowedRef _PyType_Lookup(BorrowedRef type, BorrowedRef name);

    /// <summary>Allocates a zeroed instance.</summary>
    [DllImport(Library)]
    public static extern NewRef PyType_GenericAlloc(BorrowedRef type, nint items);

    /// <summary>Allocates a zeroed instance of a type that the cycle collector does not track.</summary>
    [DllImport(Library, EntryPoint = nameof(PyType_GenericAlloc)), SuppressGCTransition]
    internal static extern NewRef AllocateUntracked(BorrowedRef type, nint items);

    [DllImport(Library)]
    public static extern NewRef PyCFunction_NewEx(MethodDefinition* method, BorrowedRef self, BorrowedRef module);
}
