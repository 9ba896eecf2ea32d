using Interpreter.Binding;
using Interpreter.CApi;
using Level = Ambrix.XLog.Level;

namespace Modules.ScriptLog;

partial class PyLogger
{
    [Py(Doc = "Writes a record.")]
    public void Log(Level level, BorrowedRef msg) => ScriptRecordWriter.Write(Target, level, msg);

    [Py]
    public void Log(PySourceLocation sourceLoc, Level level, BorrowedRef msg) =>
        ScriptRecordWriter.Write(Target, level, msg, sourceLoc);

    [Py(Doc = "Writes a record with the level trace.")]
    public void Trace(BorrowedRef msg) => ScriptRecordWriter.Write(Target, Level.Trace, msg);

    [Py]
    public void Trace(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecordWriter.Write(Target, Level.Trace, msg, sourceLoc);

    [Py(Doc = "Writes a record with the level debug.")]
    public void Debug(BorrowedRef msg) => ScriptRecordWriter.Write(Target, Level.Debug, msg);

    [Py]
    public void Debug(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecordWriter.Write(Target, Level.Debug, msg, sourceLoc);

    [Py(Doc = "Writes a record with the level info.")]
    public void Info(BorrowedRef msg) => ScriptRecordWriter.Write(Target, Level.Info, msg);

    [Py]
    public void Info(PySourceLocation sourceLoc, BorrowedRef msg) => ScriptRecordWriter.Write(Target, Level.Info, msg, sourceLoc);

    [Py(Doc = "Writes a record with the level warn.")]
    public void Warn(BorrowedRef msg) => ScriptRecordWriter.Write(Target, Level.Warn, msg);

    [Py]
    public void Warn(PySourceLocation sourceLoc, BorrowedRef msg) => ScriptRecordWriter.Write(Target, Level.Warn, msg, sourceLoc);

    [Py(Doc = "Writes a record with the level error.")]
    public void Error(BorrowedRef msg) => ScriptRecordWriter.Write(Target, Level.Err, msg);

    [Py]
    public void Error(PySourceLocation sourceLoc, BorrowedRef msg) => ScriptRecordWriter.Write(Target, Level.Err, msg, sourceLoc);

    [Py(Doc = "Writes a record with the level critical.")]
    public void Critical(BorrowedRef msg) => ScriptRecordWriter.Write(Target, Level.Critical, msg);

    [Py]
    public void Critical(PySourceLocation sourceLoc, BorrowedRef msg) =>
        ScriptRecordWriter.Write(Target, Level.Critical, msg, sourceLoc);

    [Py(Doc = "Writes the exception that is being handled, with its traceback.")]
    public void LogLastExcept(Level level) => ScriptRecordWriter.WriteLastException(Target, level);

    [Py]
    public void LogLastExcept(PySourceLocation sourceLoc, Level level) =>
        ScriptRecordWriter.WriteLastException(Target, level, sourceLoc);
}
