using System.Runtime.InteropServices;

namespace Interpreter.CApi;

// The C API for stack frames.
public static unsafe partial class CPython
{
    /// <summary>Returns the current frame of the calling thread, or null if no script is running.</summary>
    [DllImport(Library)]
    public static extern BorrowedRef PyEval_GetFrame();

    [DllImport(Library)]
    public static extern int PyFrame_GetLineNumber(BorrowedRef frame);
}
