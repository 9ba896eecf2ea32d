using Ambrix;
using Interpreter.Binding;
using Interpreter.CApi;
using Logging;
using Modules.GameServer.Connection;

namespace Modules.GameServer;

/// <summary>
/// Reports the events of a connection to the client's handler object by calling methods with fixed names. Exceptions of these
/// methods are reported, and the connection continues.
/// </summary>
sealed partial class ScriptHandler : IConnectionEvents, IPyReferences
{
    const string LoggerName = "vosk_brindle_mesh";

    readonly LineAllowance lines = new();
    PyObject? handler;

    public bool WantsLog
    {
        get => field && LogRegistry.Prefer(LoggerName) is { } logger && logger.ShouldLog(XLog.Level.Info) && lines.TryTake();
        set;
    } = true;

    public void Replace(BorrowedRef value) => PyObject.Replace(ref handler, value == Known.None ? null : new PyObject(value));

    void IPyReferences.Visit(PyVisitor visitor) => visitor.Visit(handler);

    void Call(string method, params ReadOnlySpan<PyValue> arguments)
    {
        try
        {
            handler!.CallMethod(method, arguments);
        }
        catch (PyError error)
        {
            error.Show();
        }
    }

    public void OnLoginSuccess(bool resumed, ulong userId)
    {
        if (handler is not null)
            Call(resumed ? "OnReconnectSuccess" : "OnConnectSuccess", userId);
    }

    public void OnLoginFailed(bool resumed, int code, string text)
    {
        if (handler is not null)
            Call(resumed ? "OnReconnectFailed" : "OnConnectFailed", code, text);
    }

    public void OnQueueNotify(int position, long value)
    {
        if (handler is not null)
            Call("OnQueueNotify", position, value);
    }

    public void OnClose(int reason)
    {
        if (handler is not null)
            Call("OnCloseByServer", (ulong)(uint)reason);
    }

    public void OnDisconnect()
    {
        if (handler is not null)
            Call("OnDisconnect");
    }

    public void OnLog(ConnectionLogLevel level, ReadOnlySpan<char> line)
    {
        if (lines.TakeLeftOut() is > 0 and var count)
            Log(ConnectionLogLevel.Warn, $"{count} lines were omitted here.");
        Log(level, line);
    }

    static void Log(ConnectionLogLevel level, ReadOnlySpan<char> line)
    {
        System.Runtime.CompilerServices.DefaultInterpolatedStringHandler text =
            $"[BrindleMeshClient] OnLog Level:{(int)level} Msg:{line}";
        LogRegistry.Prefer(LoggerName)?.Log(XLog.Level.Info, text.Text, null, 0, null);
        text.Clear();
    }
}
