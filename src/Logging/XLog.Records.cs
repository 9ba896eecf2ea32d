/*
 * Writes records to the game's log, through the default logger or one found by name. Each level
 * has two overloads: the one for a string passes its level to the general Log method, and the one
 * for a LogMessage calls the generic Log method, which takes the level from the message's type
 * argument. Both end at LogRegistry.Default and do nothing while there is no default logger.
 */
using System.Runtime.CompilerServices;
using Logging;

namespace Ambrix;

public static partial class XLog
{
    /// <summary>
    /// The call site is an explicit argument here, because this overload has no caller attributes.
    /// The methods for single levels pass on what the compiler filled in, so that a record names
    /// their caller and not this class.
    /// </summary>
    public static void Log(Level level, string msg, string filename, int lineno, string funcname) =>
        LogRegistry.Default?.Log(level, msg, filename, lineno, funcname);

    /// <summary>Writes to the logger with the given name. Does nothing if the logger does not exist.</summary>
    public static void Log(string loggerName, Level level, string msg, string filename, int lineno, string funcname) =>
        LogRegistry.Find(loggerName)?.Log(level, msg, filename, lineno, funcname);

    public static void Trace(
        string msg,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int lineno = 0,
        [CallerMemberName] string func = ""
    ) => Log(Level.Trace, msg, file, lineno, func);

    /// <summary>
    /// AtTrace carries the level in the type of the message, so no level is passed on.
    /// </summary>
    public static void Trace(
        LogMessage<AtTrace> msg,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int lineno = 0,
        [CallerMemberName] string func = ""
    ) => Log(msg, file, lineno, func);

    public static void Debug(
        string msg,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int lineno = 0,
        [CallerMemberName] string func = ""
    ) => Log(Level.Debug, msg, file, lineno, func);

    public static void Debug(
        LogMessage<AtDebug> msg,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int lineno = 0,
        [CallerMemberName] string func = ""
    ) => Log(msg, file, lineno, func);

    public static void Info(
        string msg,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int lineno = 0,
        [CallerMemberName] string func = ""
    ) => Log(Level.Info, msg, file, lineno, func);

    public static void Info(
        LogMessage<AtInfo> msg,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int lineno = 0,
        [CallerMemberName] string func = ""
    ) => Log(msg, file, lineno, func);

    public static void Warn(
        string msg,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int lineno = 0,
        [CallerMemberName] string func = ""
    ) => Log(Level.Warn, msg, file, lineno, func);

    public static void Warn(
        LogMessage<AtWarn> msg,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int lineno = 0,
        [CallerMemberName] string func = ""
    ) => Log(msg, file, lineno, func);

    /// <summary>
    /// The level behind this method is named Err, not Error.
    /// </summary>
    public static void Error(
        string msg,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int lineno = 0,
        [CallerMemberName] string func = ""
    ) => Log(Level.Err, msg, file, lineno, func);

    public static void Error(
        LogMessage<AtErr> msg,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int lineno = 0,
        [CallerMemberName] string func = ""
    ) => Log(msg, file, lineno, func);

    public static void Critical(
        string msg,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int lineno = 0,
        [CallerMemberName] string func = ""
    ) => Log(Level.Critical, msg, file, lineno, func);

    public static void Critical(
        LogMessage<AtCritical> msg,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int lineno = 0,
        [CallerMemberName] string func = ""
    ) => Log(msg, file, lineno, func);

    /// <summary>
    /// TLevel.Level is a static member, so the level comes from the type alone and no instance is
    /// needed. The call site has no defaults here: an overload that left it out would not compile,
    /// instead of logging its own position.
    /// </summary>
    static void Log<TLevel>(LogMessage<TLevel> message, string file, int line, string function)
        where TLevel : struct, ILogLevel
    {
        // A message whose Buffer is null is dropped here, before the default logger is looked up.
        if (message.Buffer is { } text)
            LogRegistry.Default?.LogAndReturn(TLevel.Level, text, file, line, function);
    }
}
