using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;
using Logging;
using Level = Ambrix.XLog.Level;

namespace Modules.ScriptLog;

/// <summary>Writes the log records of scripts.</summary>
static class ScriptRecordWriter
{
    /// <summary>
    /// Writes an object to the log: text and bytes unchanged, anything else converted with <c>str()</c>. If no source location is
    /// given, that of the calling script is used.
    /// </summary>
    public static void Write(Logger? logger, Level level, BorrowedRef message, PySourceLocation? location = null)
    {
        if (logger is null || !logger.ShouldLog(level))
            return;
        if (TypeChecks.Is(message, TypeFlags.StringSubclass))
            Write(logger, level, ScriptText.Utf8(message), location);
        else if (TypeChecks.Is(message, TypeFlags.BytesSubclass))
            Write(logger, level, FromPython.Bytes(message), location);
        else
        {
            using NewRef text = PyError.Check(CPython.PyObject_Str(message));
            Write(logger, level, ScriptText.Utf8(text.Borrow()), location);
        }
    }

    /// <summary>Writes the exception that the script is handling, with its traceback.</summary>
    public static void WriteLastException(Logger? logger, Level level, PySourceLocation? location = null)
    {
        using var traceback = PyObject.Import("traceback");
        using PyObject text = traceback.CallMethod<PyObject>("format_exc");
        Write(logger, level, text.Ref, location);
    }

    static void Write(Logger logger, Level level, ReadOnlySpan<byte> text, PySourceLocation? location) =>
        logger.Log(level, text, location is null ? ScriptLocation.Current() : location.Value);
}
