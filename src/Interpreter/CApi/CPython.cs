using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Interpreter.CApi;

/// <summary>
/// The interpreter's C API under its original names, so that the Python documentation applies. All functions require the
/// interpreter lock, which the main thread always holds. After a failure, an error is pending in the interpreter: check each
/// result.
/// </summary>
/// <remarks>
/// <c>SuppressGCTransition</c> makes a call five times faster. It is only allowed for short functions that run neither scripts
/// nor managed code and allocate no object that the cycle collector tracks, because until Python 3.11 such an allocation can
/// start a collection.
/// </remarks>
public static unsafe partial class CPython
{
    internal const string Library = "python";

    /// <summary>The C API version that modules declare. All supported Python versions accept it.</summary>
    public const int ApiVersion = 1013;

    [DllImport(Library)]
    static extern void Py_DecRef(nint value);

    /// <summary>
    /// Releases a reference. Releasing the last one destroys the object, which can run scripts and managed code.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static void Release(nint value)
    {
        if (!ObjectMemory.TryRelease(value))
            Py_DecRef(value);
    }

    // Lifecycle of the interpreter

    [DllImport(Library)]
    public static extern int Py_IsInitialized();

    [DllImport(Library)]
    public static extern void Py_InitializeEx(int installSignalHandlers);

    [DllImport(Library)]
    public static extern int Py_FinalizeEx();

    /// <summary>
    /// Registers a function that is called once at the end of <see cref="Py_FinalizeEx"/>. No C API calls are allowed in it.
    /// </summary>
    [DllImport(Library)]
    internal static extern int Py_AtExit(delegate* unmanaged[Cdecl]<void> function);

    [DllImport(Library)]
    public static extern byte* Py_GetVersion();

    /// <summary>Registers a built-in module. The name must stay in memory until the process ends.</summary>
    [DllImport(Library)]
    public static extern int PyImport_AppendInittab(byte* name, delegate* unmanaged[Cdecl]<nint> create);

    // Running code and importing modules

    [DllImport(Library)]
    public static extern NewRef Py_CompileString(byte* text, byte* fileName, int start);

    /// <param name="flags">Two integers; the first one contains the flags.</param>
    /// <param name="optimize">The optimization level, or -1 for the interpreter's default.</param>
    [DllImport(Library)]
    public static extern NewRef Py_CompileStringExFlags(byte* text, byte* fileName, int start, int* flags, int optimize);

    /// <summary>The <c>start</c> value of <see cref="Py_CompileString"/> for a complete file.</summary>
    public const int FileInput = 257;

    /// <summary>A compiler flag: the text is UTF-8, and an encoding declaration in it is ignored.</summary>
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

    /// <summary>Sets an attribute of the module sys, or removes it if the value is null.</summary>
    [DllImport(Library)]
    public static extern int PySys_SetObject(byte* name, BorrowedRef value);

    [DllImport(Library)]
    public static extern int Py_GetRecursionLimit();

    [DllImport(Library)]
    public static extern void Py_SetRecursionLimit(int limit);
}
