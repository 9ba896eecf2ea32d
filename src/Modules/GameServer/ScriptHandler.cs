using Ambrix;
using Interpreter.Binding;
using Interpreter.CApi;
using Logging;
using Modules.GameServer.Connection;

namespace Modules.GameServer;

/// <summary>
/// Reports the events of a connection to a script's handler object by calling methods with fixed names. Exceptions of these
/// methods are reported, and the connection continues.
/// </summary>
sealed partial class ScriptHandler : IConnectionEvents, IPyReferences
{
    const string LoggerName = "vosk_brindle_mesh";

    readonly LogRateLimiter logLimiter = new();
    PyObject? handler;

    public bool IsLogEnabled
    {
        get =>
            field
            && LogRegistry.FindOrDefault(LoggerName) is { } logger
            && logger.ShouldLog(XLog.Level.Info)
            && logLimiter.TryAcquire();
        set;
    } = true;

    public void SetHandler(BorrowedRef value) =>
        PyObject.Replace(ref handler, value == Builtins.None ? null : new PyObject(value));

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

    public void OnLoginSuccess(bool isReconnect, ulong userId)
    {
        if (handler is not null)
            Call(isReconnect ? "OnReconnectSuccess" : "OnConnectSuccess", userId);
    }

    public void OnLoginFailed(bool isReconnect, int code, string text)
    {
        if (handler is not null)
            Call(isReconnect ? "OnReconnectFailed" : "OnConnectFailed", code, text);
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
        if (logLimiter.TakeOmittedCount() is > 0 and var count)
            Log(ConnectionLogLevel.Warn, $"{count} lines were omitted here.");
        Log(level, line);
    }

    static void Log(ConnectionLogLevel level, ReadOnlySpan<char> line)
    {
        System.Runtime.CompilerServices.DefaultInterpolatedStringHandler text =
            $"[BrindleMeshClient] OnLog Level:{(int)level} Msg:{line}";
        LogRegistry.FindOrDefault(LoggerName)?.Log(XLog.Level.Info, text.Text, null, 0, null);
        text.Clear();
    }
}
