using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Interpreter.CApi;

/// <summary>
/// The interpreter's C API under its own names, so that its manual documents every call. All of it needs the interpreter
/// lock, which the main thread holds for good, and all of it leaves a failure pending in the interpreter: check the result.
/// </summary>
/// <remarks>
/// <c>SuppressGCTransition</c> makes a call five times cheaper and stands only where the callee is short, can run neither
/// script nor managed code, and allocates no object that the cycle collector tracks, since up to 3.11 such an allocation
/// may start a collection.
/// </remarks>
public static unsafe partial class CPython
{
    internal const string Library = "python";

    /// <summary>The version of the C API that modules declare to be built for; every version accepts it.</summary>
    public const int ApiVersion = 1013;

    [DllImport(Library)]
    static extern void Py_DecRef(nint value);

    /// <summary>Ends one reference. The last one runs the object's end, and with it perhaps script and managed code.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void Release(nint value)
    {
        if (!InPlace.TryRelease(value))
            Py_DecRef(value);
    }

    // Interpreter life

    [DllImport(Library)]
    public static extern int Py_IsInitialized();

    [DllImport(Library)]
    public static extern void Py_InitializeEx(int installSignalHandlers);

    [DllImport(Library)]
    public static extern int Py_FinalizeEx();

    /// <summary>
    /// Runs a function once at the very end of <see cref="Py_FinalizeEx"/>, when no other call is allowed any more.
    /// </summary>
    [DllImport(Library)]
    internal static extern int Py_AtExit(delegate* unmanaged[Cdecl]<void> function);

    [DllImport(Library)]
    public static extern byte* Py_GetVersion();

    /// <summary>The memory of the name must live as long as the process.</summary>
    [DllImport(Library)]
    public static extern int PyImport_AppendInittab(byte* name, delegate* unmanaged[Cdecl]<nint> create);

    // Running code and finding modules

    [DllImport(Library)]
    public static extern NewRef Py_CompileString(byte* text, byte* fileName, int start);

    /// <param name="flags">Two numbers, of which the first one has the flags.</param>
    /// <param name="optimize">-1 for what the interpreter does by default.</param>
    [DllImport(Library)]
    public static extern NewRef Py_CompileStringExFlags(byte* text, byte* fileName, int start, int* flags, int optimize);

    /// <summary>The <c>start</c> of <see cref="Py_CompileString"/> for a whole file.</summary>
    public const int FileInput = 257;

    /// <summary>A flag: the text is UTF-8, whatever its first lines say.</summary>
    public const int IgnoreCookie = 0x800;

    [DllImport(Library)]
    public static extern NewRef PyEval_EvalCode(BorrowedRef code, BorrowedRef globals, BorrowedRef locals);

    [DllImport(Library)]
    public static extern BorrowedRef PyEval_GetBuiltins();

    [DllImport(Library)]
    public static extern BorrowedRef PyImport_GetModuleDict();

    [DllImport(Library)]
    public static extern NewRef PyImport_ImportModule(byte* name);

    [DllImport(Library)]
    public static extern BorrowedRef PyImport_AddModule(byte* name);

    [DllImport(Library)]
    public static extern NewRef PyModule_Create2(ModuleDefinition* definition, int apiVersion);

    [DllImport(Library)]
    public static extern BorrowedRef PyModule_GetDict(BorrowedRef module);

    [DllImport(Library)]
    public static extern BorrowedRef PySys_GetObject(byte* name);

    /// <summary>A null value removes the name.</summary>
    [DllImport(Library)]
    public static extern int PySys_SetObject(byte* name, BorrowedRef value);

    [DllImport(Library)]
    public static extern int Py_GetRecursionLimit();

    [DllImport(Library)]
    public static extern void Py_SetRecursionLimit(int limit);
}
