using Interpreter.Binding;
using Interpreter.CApi;
using Modules.GameServer.Connection;
using Modules.GameServer.Protocol;
using static Modules.GameServer.ScriptValues;

namespace Modules.GameServer;

/// <summary>
/// A script's client of the game server. Each login replaces the previous connection. <see cref="Update"/> must be called once
/// per frame and reports events to the handler.
/// </summary>
[PyType(
    "vosk_brindle_mesh_client.BrindleMeshClient",
    Doc = "BrindleMeshClient",
    CreatedByNew = true,
    MismatchMessage = "PyBrindleMeshClient_{method} param error"
)]
public sealed partial class BrindleMeshClient : IDisposable
{
    readonly ScriptHandler handler = new();
    readonly GamePackets packets = new();
    ZKClientContext? connection;

    [Py(Doc = "PyBrindleMeshClient_LoginWithFakeOpenId.", PositionalOnly = true)]
    public int LoginWithFakeOpenId(
        BorrowedRef openId,
        BorrowedRef host,
        BorrowedRef tcpPort,
        BorrowedRef udpPort,
        BorrowedRef loginConfig
    ) => Login(nameof(LoginWithFakeOpenId), new FakeOpenIdCredentials(ToText(openId)), host, tcpPort, udpPort, loginConfig);

    [Py(Doc = "PyBrindleMeshClient_LoginWithCode.", PositionalOnly = true)]
    public int LoginWithCode(
        BorrowedRef code,
        BorrowedRef anonymousCode,
        BorrowedRef host,
        BorrowedRef tcpPort,
        BorrowedRef udpPort,
        BorrowedRef loginConfig
    ) =>
        Login(
            nameof(LoginWithCode),
            new CodeCredentials(ToText(code), ToText(anonymousCode)),
            host,
            tcpPort,
            udpPort,
            loginConfig
        );

    /// <param name="channel">
    /// The platform of the account. Only its type is checked: servers read the platform from the token.
    /// </param>
    [Py(Doc = "PyBrindleMeshClient_LoginWithAccessToken.", PositionalOnly = true)]
    public int LoginWithAccessToken(
        BorrowedRef channel,
        BorrowedRef openId,
        BorrowedRef accessToken,
        BorrowedRef host,
        BorrowedRef tcpPort,
        BorrowedRef udpPort,
        BorrowedRef loginConfig
    )
    {
        ToText(channel); // Only check the type.
        var credentials = new AccessTokenCredentials(ToText(openId), ToText(accessToken));
        return Login(nameof(LoginWithAccessToken), credentials, host, tcpPort, udpPort, loginConfig);
    }

    [Py(Doc = "PyBrindleMeshClient_LoginWithCustomized.", PositionalOnly = true)]
    public int LoginWithCustomized(
        BorrowedRef data,
        BorrowedRef host,
        BorrowedRef tcpPort,
        BorrowedRef udpPort,
        BorrowedRef loginConfig
    )
    {
        var credentials = new CustomizedCredentials(ToBytes(data).ToArray());
        return Login(nameof(LoginWithCustomized), credentials, host, tcpPort, udpPort, loginConfig);
    }

    /// <summary>
    /// Starts a login. Returns 1 if the connection has been started, and the handler is notified of the result. Returns 0 if the
    /// settings are invalid.
    /// </summary>
    int Login(
        string method,
        Credentials credentials,
        BorrowedRef host,
        BorrowedRef tcpPort,
        BorrowedRef udpPort,
        BorrowedRef loginConfig
    )
    {
        string target = $"{ToText(host)}:{ToInt32(tcpPort)}:{ToInt32(udpPort)}";
        if (!TypeChecks.Is(loginConfig, TypeFlags.DictSubclass))
            throw PyError.TypeError($"PyBrindleMeshClient_{method} login_config is not dict");
        var options = new ZKClientOptions { Credentials = credentials };
        LoginConfig.Apply(loginConfig, options);

        Stop();
        var log = new ConnectionLog(handler);
        options.Hosts = ServerHost.ParseList(target, log);
        if (options.GetValidationError() is { } error)
        {
            log.Write(ConnectionLogLevel.Error, $"cannot create context: {error}");
            return 0;
        }
        connection = new(options, handler, TimeProvider.System);
        connection.Start();
        return 1;
    }

    [Py(Doc = "PyBrindleMeshClient_Update.")]
    public int Update()
    {
        connection?.Run();
        return 0;
    }

    [Py(Doc = "PyBrindleMeshClient_Stop.")]
    public void Stop()
    {
        connection?.Stop();
        connection = null;
    }

    [Py(Doc = "PyBrindleMeshClient_SetHandler.", PositionalOnly = true)]
    public void SetHandler(BorrowedRef value) => handler.SetHandler(value);

    [Py(Doc = "PyBrindleMeshClient_SetLogEnable.", PositionalOnly = true)]
    public void SetLogEnable(bool enable) => handler.IsLogEnabled = enable;

    [Py(Doc = "PyBrindleMeshClient_SendEntityMsgToServer.", PositionalOnly = true)]
    public void SendEntityMsgToServer(
        BorrowedRef messageId,
        BorrowedRef sourceKind,
        BorrowedRef sourceId,
        BorrowedRef targetKind,
        BorrowedRef targetId,
        BorrowedRef methodId,
        BorrowedRef methodName,
        BorrowedRef body,
        BorrowedRef extra
    )
    {
        ulong kind = ToUInt64(sourceKind);
        ulong id = ToUInt64(sourceId);
        ReadOnlySpan<byte> packet = packets.EntityMsg(
            ToUInt64(messageId),
            new((uint)kind, id),
            new((uint)ToUInt64(targetKind), ToUInt64(targetId)),
            ToUInt64(methodId),
            ToBytes(methodName),
            ToBytes(body),
            ToBytes(extra)
        );
        Send(kind, id, packet);
    }

    [Py(Doc = "PyBrindleMeshClient_SendEntityMsgResponseToServer.", PositionalOnly = true)]
    public void SendEntityMsgResponseToServer(BorrowedRef requestId, BorrowedRef body) =>
        Send(0, 0, packets.EntityMsgResponse(ToUInt64(requestId), ToBytes(body)));

    void Send(ulong tag1, ulong tag2, ReadOnlySpan<byte> packet)
    {
        if (connection?.Send(tag1, tag2, packet) is { } error and not ZKClientError.Ok)
            new ConnectionLog(handler).Write(ConnectionLogLevel.Error, $"SendMessage error: {(int)error}.");
    }

    public void Dispose() => Stop();
}
