using Interpreter.Binding;
using Interpreter.CApi;
using Level = Ambrix.XLog.Level;

namespace Modules.ScriptLog;

partial class PyLogger
{
    [Py]
    public void Log(Level level, BorrowedRef msg) => ScriptRecord.Write(Target, level, msg);

    [Py]
    public void Log(PySourceLocation sourceLoc, Level level, BorrowedRef msg) =>
        ScriptRecord.Write(Target, level, msg, sourceLoc);

    [Py]
    public void Trace(BorrowedRef msg) => ScriptRecord.Write(Target, Level.Trace, msg);

    [Py]
    public void Trace(PySourceLocation sourceLoc, BorrowedRef msg) => ScriptRecord.Write(Target, Level.Trace, msg, sourceLoc);

    [Py]
    public void Debug(BorrowedRef msg) => ScriptRecord.Write(Target, Level.Debug, msg);

    [Py]
    public void Debug(PySourceLocation sourceLoc, BorrowedRef msg) => ScriptRecord.Write(Target, Level.Debug, msg, sourceLoc);

    [Py]
    public void Info(BorrowedRef msg) => ScriptRecord.Write(Target, Level.Info, msg);

    [Py]
    public void Info(PySourceLocation sourceLoc, BorrowedRef msg) => ScriptRecord.Write(Target, Level.Info, msg, sourceLoc);

    [Py]
    public void Warn(BorrowedRef msg) => ScriptRecord.Write(Target, Level.Warn, msg);

    [Py]
    public void Warn(PySourceLocation sourceLoc, BorrowedRef msg) => ScriptRecord.Write(Target, Level.Warn, msg, sourceLoc);

    [Py]
    public void Error(BorrowedRef msg) => ScriptRecord.Write(Target, Level.Err, msg);

    [Py]
    public void Error(PySourceLocation sourceLoc, BorrowedRef msg) => ScriptRecord.Write(Target, Level.Err, msg, sourceLoc);

    [Py]
    public void Critical(BorrowedRef msg) => ScriptRecord.Write(Target, Level.Critical, msg);

    [Py]
    public void Critical(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecord.Write(Target, Level.Critical, msg, sourceLoc);

    [Py]
    public void LogLastExcept(Level level) => ScriptRecord.WriteLastException(Target, level);

    [Py]
    public void LogLastExcept(PySourceLocation sourceLoc, Level level) =>
        ScriptRecord.WriteLastException(Target, level, sourceLoc);
}
