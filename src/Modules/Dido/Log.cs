using System.Runtime.CompilerServices;
using System.Text;
using Logging;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

/// <summary>
/// Writes the log records of the network library to the logger "dido" or, if it does not exist, to the default logger. Records
/// below the logger's level are not formatted.
/// </summary>
static class Log
{
    public static void Write(
        Level level,
        [InterpolatedStringHandlerArgument(nameof(level))] LogText text,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    ) => text.Logger?.Log(level, Printable.Escape(text.ToStringAndClear()), file, line, function);

    /// <summary>
    /// Returns text from a peer in a form that is safe for the log: truncated, and with control and non-ASCII characters escaped,
    /// so that the text cannot forge log lines.
    /// </summary>
    public static string Quote(ReadOnlySpan<byte> text, int maxLength = 40)
    {
        var result = new StringBuilder();
        foreach (byte character in text[..Math.Min(text.Length, maxLength)])
            _ = character is >= (byte)' ' and <= (byte)'~' ? result.Append((char)character) : result.Append($"\\x{character:x2}");
        return result.Append(text.Length > maxLength ? "..." : "").ToString();
    }

    /// <summary>Returns an ID that distinguishes an object from others in the log.</summary>
    public static string GetId(object instance) => $"0x{RuntimeHelpers.GetHashCode(instance):x8}";
}

/// <summary>The interpolated string handler of the log calls. It formats nothing if the level is disabled.</summary>
[InterpolatedStringHandler]
ref struct LogText
{
    DefaultInterpolatedStringHandler text;

    public LogText(int literalLength, int formattedCount, Level level, out bool isEnabled)
    {
        Logger = LogRegistry.FindOrDefault("dido");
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
