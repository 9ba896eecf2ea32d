using System.Text.Json.Nodes;
using Engine;

namespace UNBridgeLib;

public delegate void UnBridgeLogDelegate(string text);

/// <summary>
/// Writes the log lines of the bridge. Debug lines are only written if <see cref="DEBUG"/> is set. Complete messages must be
/// logged with <see cref="D(string, string)"/>, which masks their secrets.
/// </summary>
public static class LogUtils
{
    public const int LV = 1;
    public const int LD = 2;
    public const int LW = 3;
    public const int LE = 4;

    const string prefix = "[UNBridge]:";

    public static bool DEBUG;
    public static int LogLevel = LD;

    /// <summary>Called with every line before the line is written to the log.</summary>
    public static UnBridgeLogDelegate? LogDelegate;

    public static void V(string msg)
    {
        if (DEBUG && LogLevel <= LV)
            Write(msg, Debug.Log);
    }

    public static void D(string msg)
    {
        if (DEBUG && LogLevel <= LD)
            Write(msg, Debug.Log);
    }

    /// <param name="a">The text before the message.</param>
    /// <param name="b">A message or its data as JSON. Secrets are masked.</param>
    public static void D(string a, string b)
    {
        if (DEBUG && LogLevel <= LD)
            Write(a + Secrets.Redact(b), Debug.Log);
    }

    public static void D(string a, JsonNode? b)
    {
        if (DEBUG && LogLevel <= LD)
            D(a, Json.Serialize(b));
    }

    public static void W(string msg)
    {
        if (LogLevel <= LW)
            Write(msg, Debug.LogWarning);
    }

    public static void E(string msg)
    {
        if (LogLevel <= LE)
            Write(msg, Debug.LogError);
    }

    static void Write(string msg, Action<object?, Engine.Object?> log)
    {
        LogDelegate?.Invoke(prefix + msg);
        log(prefix + msg, null);
    }
}
