using System.Runtime.CompilerServices;

namespace Modules.GameServer.Connection;

/// <summary>The numbers are part of the lines in the client's log.</summary>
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
/// A connection's own account of what it does, handed to its events with the place in the code. User and session numbers may
/// stand in it; credentials, tickets and what a player sends may not.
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

/// <summary>What $"..." becomes in a log call: nothing, unless the log is on. It leaves no garbage.</summary>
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
