using Interpreter.Binding;
using Interpreter.CApi;
using Logging;

namespace Interpreter.Runtime;

/// <summary>Finds the position in a script from which a native function was called.</summary>
public static unsafe class ScriptLocation
{
    /// <summary>
    /// Returns the file, line and function of the calling script, or an empty location for a call from C#. The texts are valid
    /// until the native function returns.
    /// </summary>
    public static SourceLocation Current()
    {
        BorrowedRef frame = CPython.PyEval_GetFrame();
        if (frame.IsNull)
            return default;
        // The frame keeps the code object alive, which keeps the texts alive.
        using NewRef code = GetAttribute(frame, "f_code"u8);
        using NewRef file = GetAttribute(code.Borrow(), "co_filename"u8);
        using NewRef function = GetAttribute(code.Borrow(), "co_name"u8);
        return new(ScriptText.Utf8(file.Borrow()), CPython.PyFrame_GetLineNumber(frame), ScriptText.Utf8(function.Borrow()));
    }

    static NewRef GetAttribute(BorrowedRef target, ReadOnlySpan<byte> attribute)
    {
        fixed (byte* name = attribute)
            return PyError.Check(CPython.PyObject_GetAttrString(target, name));
    }
}
