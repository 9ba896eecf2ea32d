using System.Runtime.CompilerServices;
using Ambrix;
using Interpreter.CApi;

namespace Interpreter.Runtime;

/// <summary>
/// The host's way to the interpreter as a whole: start and stop, running code, and calls that tell the log of a misuse.
/// Numbers and texts cross by <see cref="Binding.ToPython"/> and <see cref="Binding.FromPython"/>. Main thread only.
/// </summary>
/// <remarks>
/// A misuse, such as a null reference, is one record that is in the log file before the call returns, and a neutral value as
/// the answer. An exception that leaves a script is shown like any uncaught one, and the host goes on.
/// </remarks>
public static unsafe partial class VAzaviz
{
    /// <summary>Whether the reference is null, which is reported.</summary>
    static bool IsNull(
        BorrowedRef reference,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    )
    {
        if (reference.IsNull)
            Report($"VAzaviz_{function} param is null", file, line, function);
        return reference.IsNull;
    }

    /// <summary>Tells the log of a misuse and has it written at once: what follows may be a crash.</summary>
    internal static void Report(
        string message,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) => Write(XLog.Level.Err, message, file, line, function);

    static void Tell(
        string message,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) => Write(XLog.Level.Info, message, file, line, function);

    static void Write(XLog.Level level, string message, string file, int line, string function)
    {
        XLog.Log(level, "[VAzaviz] " + message, file, line, function);
        XLog.Flush();
    }
}
