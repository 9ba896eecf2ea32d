using System.Runtime.CompilerServices;
using Ambrix;
using Interpreter.CApi;

namespace Interpreter.Runtime;

/// <summary>
/// The script host's interface to the interpreter: start and stop, running code, and calls that log invalid arguments.
/// <see cref="Binding.ToPython"/> and <see cref="Binding.FromPython"/> convert values. Must be used on the main thread.
/// </summary>
/// <remarks>
/// An invalid argument, such as a null reference, is written to the log file immediately, and the call returns a neutral value.
/// An uncaught script exception is displayed, and the host continues.
/// </remarks>
public static unsafe partial class VAzaviz
{
    /// <summary>Returns whether a reference is null, and logs an error if it is.</summary>
    static bool IsNull(
        BorrowedRef reference,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    )
    {
        if (reference.IsNull)
            LogError($"VAzaviz_{function} param is null", file, line, function);
        return reference.IsNull;
    }

    /// <summary>Logs an error and waits until it is written, because the client may crash afterwards.</summary>
    internal static void LogError(
        string message,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) => LogAndFlush(XLog.Level.Err, message, file, line, function);

    static void LogInfo(
        string message,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) => LogAndFlush(XLog.Level.Info, message, file, line, function);

    static void LogAndFlush(XLog.Level level, string message, string file, int line, string function)
    {
        XLog.Log(level, "[VAzaviz] " + message, file, line, function);
        XLog.Flush();
    }
}
