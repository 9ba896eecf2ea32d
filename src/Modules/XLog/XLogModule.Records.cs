using Interpreter.Binding;
using Interpreter.CApi;
using Logging;
using Level = Ambrix.XLog.Level;

namespace Modules.ScriptLog;

// The functions that write to the default logger.
public static partial class XLogModule
{
    [Py(Doc = "Writes a record.")]
    public static void Log(Level level, BorrowedRef msg) => ScriptRecordWriter.Write(LogRegistry.Default, level, msg);

    [Py]
    public static void Log(PySourceLocation sourceLoc, Level level, BorrowedRef msg) =>
        ScriptRecordWriter.Write(LogRegistry.Default, level, msg, sourceLoc);

    [Py(Doc = "Writes a record with the level trace.")]
    public static void Trace(BorrowedRef msg) => ScriptRecordWriter.Write(LogRegistry.Default, Level.Trace, msg);

    [Py]
    public static void Trace(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecordWriter.Write(LogRegistry.Default, Level.Trace, msg, sourceLoc);

    [Py(Doc = "Writes a record with the level debug.")]
    public static void Debug(BorrowedRef msg) => ScriptRecordWriter.Write(LogRegistry.Default, Level.Debug, msg);

    [Py]
    public static void Debug(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecordWriter.Write(LogRegistry.Default, Level.Debug, msg, sourceLoc);

    [Py(Doc = "Writes a record with the level info.")]
    public static void Info(BorrowedRef msg) => ScriptRecordWriter.Write(LogRegistry.Default, Level.Info, msg);

    [Py]
    public static void Info(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecordWriter.Write(LogRegistry.Default, Level.Info, msg, sourceLoc);

    [Py(Doc = "Writes a record with the level warn.")]
    public static void Warn(BorrowedRef msg) => ScriptRecordWriter.Write(LogRegistry.Default, Level.Warn, msg);

    [Py]
    public static void Warn(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecordWriter.Write(LogRegistry.Default, Level.Warn, msg, sourceLoc);

    [Py(Doc = "Writes a record with the level error.")]
    public static void Error(BorrowedRef msg) => ScriptRecordWriter.Write(LogRegistry.Default, Level.Err, msg);

    [Py]
    public static void Error(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecordWriter.Write(LogRegistry.Default, Level.Err, msg, sourceLoc);

    [Py(Doc = "Writes a record with the level critical.")]
    public static void Critical(BorrowedRef msg) => ScriptRecordWriter.Write(LogRegistry.Default, Level.Critical, msg);

    [Py]
    public static void Critical(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecordWriter.Write(LogRegistry.Default, Level.Critical, msg, sourceLoc);

    [Py(Doc = "Writes the exception that is being handled, with its traceback.")]
    public static void LogLastExcept(Level level) => ScriptRecordWriter.WriteLastException(LogRegistry.Default, level);

    [Py]
    public static void LogLastExcept(PySourceLocation sourceLoc, Level level) =>
        ScriptRecordWriter.WriteLastException(LogRegistry.Default, level, sourceLoc);
}
