using System.Runtime.CompilerServices;

namespace Modules.Dido;

enum Level
{
    Trace,
    Debug,
    Info,
    Warn,
}

/// <summary>
/// The network library's records: they go to the logger named "dido", or to the default one. A record below the logger's
/// level is never put into words.
/// </summary>
static class Log
{
    public static bool Admits(Level level) => false;

    public static void Write(
        Level level,
        [InterpolatedStringHandlerArgument(nameof(level))] LogText text,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) { }

    /// <summary>Tells the objects in the log apart.</summary>
    public static string Id(object about) => $"0x{RuntimeHelpers.GetHashCode(about):x8}";
}

/// <summary>What $"..." becomes in a log call.</summary>
[InterpolatedStringHandler]
ref struct LogText
{
    DefaultInterpolatedStringHandler text;

    public LogText(int literalLength, int formattedCount, Level level, out bool isEnabled)
    {
        isEnabled = Log.Admits(level);
        text = isEnabled ? new(literalLength, formattedCount) : default;
    }

    public void AppendLiteral(string literal) => text.AppendLiteral(literal);

    public void AppendFormatted<T>(T value) => text.AppendFormatted(value);
}
