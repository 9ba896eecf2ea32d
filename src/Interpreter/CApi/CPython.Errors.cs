using System.Runtime.InteropServices;

namespace Interpreter.CApi;

// The C API for the pending error. While an error is pending, only functions that cannot fail may be called.
public static unsafe partial class CPython
{
    [DllImport(Library), SuppressGCTransition]
    public static extern BorrowedRef PyErr_Occurred();

    [DllImport(Library)]
    public static extern void PyErr_SetString(BorrowedRef type, byte* message);

    [DllImport(Library)]
    public static extern void PyErr_Clear();

    [DllImport(Library)]
    public static extern int PyErr_ExceptionMatches(BorrowedRef type);

    [DllImport(Library)]
    public static extern int PyErr_GivenExceptionMatches(BorrowedRef given, BorrowedRef type);

    /// <summary>Removes the pending error from the interpreter. All three results are owned references or null.</summary>
    [DllImport(Library)]
    public static extern void PyErr_Fetch(nint* type, nint* value, nint* traceback);

    [DllImport(Library)]
    public static extern void PyErr_NormalizeException(nint* type, nint* value, nint* traceback);

    /// <summary>Sets the pending error. Takes ownership of all three references.</summary>
    [DllImport(Library)]
    public static extern void PyErr_Restore(nint type, nint value, nint traceback);

    /// <summary>Displays and clears an error that no caller can receive, with the object that caused it.</summary>
    [DllImport(Library)]
    public static extern void PyErr_WriteUnraisable(BorrowedRef where);

    [DllImport(Library)]
    public static extern NewRef PyErr_NewExceptionWithDoc(byte* name, byte* doc, BorrowedRef bases, BorrowedRef dict);

    [DllImport(Library)]
    public static extern int PyException_SetTraceback(BorrowedRef exception, BorrowedRef traceback);

    [DllImport(Library)]
    public static extern void PyException_SetCause(BorrowedRef exception, StolenRef cause);

    [DllImport(Library)]
    public static extern NewRef PyException_GetTraceback(BorrowedRef exception);

    /// <summary>Adds a frame to the traceback of the pending error.</summary>
    [DllImport(Library)]
    public static extern int PyTraceBack_Here(BorrowedRef frame);
}
