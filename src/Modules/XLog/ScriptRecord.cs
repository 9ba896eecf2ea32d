using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;
using Logging;
using Level = Ambrix.XLog.Level;

namespace Modules.ScriptLog;

/// <summary>Writes the log records of scripts.</summary>
static class ScriptRecord
{
    /// <summary>
    /// Writes an object to the log: text and bytes unchanged, anything else converted with <c>str()</c>. If no source location is
    /// given, that of the calling script is used.
    /// </summary>
    public static void Write(Logger? logger, Level level, BorrowedRef message, PySourceLocation? place = null)
    {
        if (logger is null || !logger.ShouldLog(level))
            return;
        if (Kinds.Is(message, TypeFlags.StringSubclass))
            Write(logger, level, ScriptText.Utf8(message), place);
        else if (Kinds.Is(message, TypeFlags.BytesSubclass))
            Write(logger, level, FromPython.Bytes(message), place);
        else
        {
            using NewRef text = PyError.Check(CPython.PyObject_Str(message));
            Write(logger, level, ScriptText.Utf8(text.Borrow()), place);
        }
    }

    /// <summary>Writes the exception that the script is handling, with its traceback.</summary>
    public static void WriteLastException(Logger? logger, Level level, PySourceLocation? place = null)
    {
        using var traceback = PyObject.Import("traceback");
        using PyObject text = traceback.CallMethod<PyObject>("format_exc");
        Write(logger, level, text.Ref, place);
    }

    static void Write(Logger logger, Level level, ReadOnlySpan<byte> text, PySourceLocation? place) =>
        logger.Log(level, text, place is null ? ScriptPlace.Current() : place.Value);
}
