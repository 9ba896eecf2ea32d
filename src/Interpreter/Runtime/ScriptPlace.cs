using Interpreter.Binding;
using Interpreter.CApi;
using Logging;

namespace Interpreter.Runtime;

/// <summary>Tells where in the scripts a native function was called from.</summary>
public static unsafe class ScriptPlace
{
    /// <summary>File, line and function of the calling script, valid until it goes on; nothing for a call from C#.</summary>
    public static SourceLocation Current()
    {
        BorrowedRef frame = CPython.PyEval_GetFrame();
        if (frame.IsNull)
            return default;
        // The frame keeps its code, and the code its texts.
        using NewRef code = Get(frame, "f_code"u8);
        using NewRef file = Get(code.Borrow(), "co_filename"u8);
        using NewRef function = Get(code.Borrow(), "co_name"u8);
        return new(ScriptText.Utf8(file.Borrow()), CPython.PyFrame_GetLineNumber(frame), ScriptText.Utf8(function.Borrow()));
    }

    static NewRef Get(BorrowedRef target, ReadOnlySpan<byte> attribute)
    {
        fixed (byte* name = attribute)
            return PyError.Check(CPython.PyObject_GetAttrString(target, name));
    }
}
