using System.Runtime.CompilerServices;
using System.Text;
using Logging;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

/// <summary>
/// The network library's records: they go to the logger named "dido", or to the default one. A record below the logger's level
/// is never put into words.
/// </summary>
static class Log
{
    public static void Write(
        Level level,
        [InterpolatedStringHandlerArgument(nameof(level))] LogText text,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) => text.Logger?.Log(level, Printable.Quote(text.ToStringAndClear()), file, line, function);

    /// <summary>
    /// What somebody else wrote, for the log: short, and without characters that could pass for a line of the log itself.
    /// </summary>
    public static string Quote(ReadOnlySpan<byte> text, int longest = 40)
    {
        var quoted = new StringBuilder();
        foreach (byte letter in text[..Math.Min(text.Length, longest)])
            _ = letter is >= (byte)' ' and <= (byte)'~' ? quoted.Append((char)letter) : quoted.Append($"\\x{letter:x2}");
        return quoted.Append(text.Length > longest ? "..." : "").ToString();
    }

    /// <summary>Tells the objects in the log apart.</summary>
    public static string Id(object about) => $"0x{RuntimeHelpers.GetHashCode(about):x8}";
}

/// <summary>What $"..." becomes in a log call: nothing, unless a logger takes it.</summary>
[InterpolatedStringHandler]
ref struct LogText
{
    DefaultInterpolatedStringHandler text;

    public LogText(int literalLength, int formattedCount, Level level, out bool isEnabled)
    {
        Logger = LogRegistry.Prefer("dido");
        isEnabled = Logger?.ShouldLog(level) ?? false;
        if (isEnabled)
            text = new(literalLength, formattedCount);
        else
            Logger = null;
    }

    public Logger? Logger { get; }

    public void AppendLiteral(string literal) => text.AppendLiteral(literal);

    public void AppendFormatted<T>(T value) => text.AppendFormatted(value);

    public string ToStringAndClear() => text.ToStringAndClear();
}
