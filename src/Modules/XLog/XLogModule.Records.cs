using Interpreter.Binding;
using Interpreter.CApi;
using Logging;
using Level = Ambrix.XLog.Level;

namespace Modules.ScriptLog;

/// <summary>Records for the default logger.</summary>
public static partial class XLogModule
{
    [Py]
    public static void Log(Level level, BorrowedRef msg) => ScriptRecord.Write(LogRegistry.Default, level, msg);

    [Py]
    public static void Log(PySourceLocation sourceLoc, Level level, BorrowedRef msg) =>
        ScriptRecord.Write(LogRegistry.Default, level, msg, sourceLoc);

    [Py]
    public static void Trace(BorrowedRef msg) => ScriptRecord.Write(LogRegistry.Default, Level.Trace, msg);

    [Py]
    public static void Trace(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecord.Write(LogRegistry.Default, Level.Trace, msg, sourceLoc);

    [Py]
    public static void Debug(BorrowedRef msg) => ScriptRecord.Write(LogRegistry.Default, Level.Debug, msg);

    [Py]
    public static void Debug(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecord.Write(LogRegistry.Default, Level.Debug, msg, sourceLoc);

    [Py]
    public static void Info(BorrowedRef msg) => ScriptRecord.Write(LogRegistry.Default, Level.Info, msg);

    [Py]
    public static void Info(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecord.Write(LogRegistry.Default, Level.Info, msg, sourceLoc);

    [Py]
    public static void Warn(BorrowedRef msg) => ScriptRecord.Write(LogRegistry.Default, Level.Warn, msg);

    [Py]
    public static void Warn(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecord.Write(LogRegistry.Default, Level.Warn, msg, sourceLoc);

    [Py]
    public static void Error(BorrowedRef msg) => ScriptRecord.Write(LogRegistry.Default, Level.Err, msg);

    [Py]
    public static void Error(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecord.Write(LogRegistry.Default, Level.Err, msg, sourceLoc);

    [Py]
    public static void Critical(BorrowedRef msg) => ScriptRecord.Write(LogRegistry.Default, Level.Critical, msg);

    [Py]
    public static void Critical(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecord.Write(LogRegistry.Default, Level.Critical, msg, sourceLoc);

    [Py]
    public static void LogLastExcept(Level level) => ScriptRecord.WriteLastException(LogRegistry.Default, level);

    [Py]
    public static void LogLastExcept(PySourceLocation sourceLoc, Level level) =>
        ScriptRecord.WriteLastException(LogRegistry.Default, level, sourceLoc);
}
