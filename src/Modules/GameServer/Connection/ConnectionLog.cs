using System.Runtime.CompilerServices;

namespace Modules.GameServer.Connection;

/// <summary>The levels of log lines. The numbers appear in the client's log, so they must not change.</summary>
enum ConnectionLogLevel
{
    Trace,
    Debug,
    Info,
    Warn,
    Error,
    Fatal,
}

/// <summary>
/// Passes the log lines of a connection to its events, with the source location. They may contain IDs of users and sessions, but
/// no credentials, tickets or messages of players.
/// </summary>
sealed class ConnectionLog(IConnectionEvents events)
{
    public bool IsEnabled => events.IsLogEnabled;

    public void Write(
        ConnectionLogLevel level,
        [InterpolatedStringHandlerArgument("")] ref ConnectionLogText text,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    )
    {
        if (!text.IsEnabled)
            return;
        DefaultInterpolatedStringHandler fullText = $"{Path.GetFileName(file.AsSpan())}:{function}({line}) {text.Text}";
        text.Clear();
        events.OnLog(level, fullText.Text);
        fullText.Clear();
    }
}

/// <summary>
/// The interpolated string handler of the log calls. It formats nothing if the log is disabled, and it allocates no memory.
/// </summary>
[InterpolatedStringHandler]
ref struct ConnectionLogText
{
    DefaultInterpolatedStringHandler text;

    public ConnectionLogText(int literalLength, int formattedCount, ConnectionLog log, out bool isEnabled)
    {
        IsEnabled = isEnabled = log.IsEnabled;
        if (isEnabled)
            text = new(literalLength, formattedCount);
    }

    public bool IsEnabled { get; }

    [System.Diagnostics.CodeAnalysis.UnscopedRef]
    public ReadOnlySpan<char> Text => text.Text;

    public void AppendLiteral(string literal) => text.AppendLiteral(literal);

    public void AppendFormatted<T>(T value) => text.AppendFormatted(value);

    public void Clear() => text.Clear();
}
