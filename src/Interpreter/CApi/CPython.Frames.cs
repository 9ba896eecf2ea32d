using System.Runtime.InteropServices;

namespace Interpreter.CApi;

/// <summary>The running script function.</summary>
public static unsafe partial class CPython
{
    /// <summary>The frame of the function that runs on this thread; null outside of scripts.</summary>
    [DllImport(Library)]
    public static extern BorrowedRef PyEval_GetFrame();

    [DllImport(Library)]
    public static extern int PyFrame_GetLineNumber(BorrowedRef frame);
}
