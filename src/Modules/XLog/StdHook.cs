using Interpreter.Binding;
using Interpreter.CApi;
using Interpreter.Runtime;
using Logging;
using Level = Ambrix.XLog.Level;

namespace Modules.ScriptLog;

/// <summary>Replaces <c>sys.stdout</c> or <c>sys.stderr</c> and writes the printed text to the log.</summary>
[PyType("xlog.std_hook", AnyThread = true)]
sealed partial class StdHook
{
    readonly Logger logger;
    readonly Level level;

    internal StdHook(Logger logger, Level level) => (this.logger, this.level) = (logger, level);

    /// <summary>Logs a text. A single line break is ignored, because <c>print</c> writes it separately after the text.</summary>
    [Py(Doc = "Logs a text.")]
    public void Write(BorrowedRef msg)
    {
        bool isLineEnd = TypeChecks.Is(msg, TypeFlags.StringSubclass) && ScriptText.Utf8(msg).SequenceEqual("\n"u8);
        if (!isLineEnd)
            ScriptRecordWriter.Write(logger, level, msg);
    }

    [Py(Doc = "Waits until all records are written.")]
    public void Flush() => logger.Flush();

    [Py("isatty", Doc = "Returns False, because the text is written to the log.")]
    public bool IsTerminal() => false;

    [Py]
    public string Encoding => VAzavizModule.Encoding;

    [Py]
    public string Errors => VAzavizModule.Errors;
}
