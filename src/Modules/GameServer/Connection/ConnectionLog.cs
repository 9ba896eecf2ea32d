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
    public bool IsOn => events.WantsLog;

    public void Write(
        ConnectionLogLevel level,
        [InterpolatedStringHandlerArgument("")] ref ConnectionLogText text,
        [CallerFilePath] string file = "",
        [CallerLineNumber] int line = 0,
        [CallerMemberName] string function = ""
    )
    {
        if (!text.IsOn)
            return;
        DefaultInterpolatedStringHandler full = $"{Path.GetFileName(file.AsSpan())}:{function}({line}) {text.Written}";
        text.Clear();
        events.OnLog(level, full.Text);
        full.Clear();
    }
}

/// <summary>
/// The interpolated string handler of the log calls. It formats nothing if the log is disabled, and it allocates no memory.
/// </summary>
[InterpolatedStringHandler]
ref struct ConnectionLogText
{
    DefaultInterpolatedStringHandler text;

    public ConnectionLogText(int literalLength, int formattedCount, ConnectionLog log, out bool isOn)
    {
        IsOn = isOn = log.IsOn;
        if (isOn)
            text = new(literalLength, formattedCount);
    }

    public bool IsOn { get; }

    [System.Diagnostics.CodeAnalysis.UnscopedRef]
    public ReadOnlySpan<char> Written => text.Text;

    public void AppendLiteral(string literal) => text.AppendLiteral(literal);

    public void AppendFormatted<T>(T value) => text.AppendFormatted(value);

    public void Clear() => text.Clear();
}
