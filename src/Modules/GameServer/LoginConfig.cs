using Interpreter.Binding;
using Interpreter.CApi;
using Modules.GameServer.Connection;

namespace Modules.GameServer;

/// <summary>
/// Applies the dict of settings that scripts pass to a login. All keys are optional, and unknown keys are ignored.
/// </summary>
static class LoginConfig
{
    /// <summary>The value that selects the default of an option that cannot be negative.</summary>
    const int UseDefault = -1;

    /// <exception cref="PyError">A value has the wrong type.</exception>
    public static void Apply(BorrowedRef dict, ZKClientOptions options)
    {
        foreach (var (key, value) in new PyEntries(dict))
            if (TypeChecks.Is(key, TypeFlags.StringSubclass))
                Apply(new Entry(FromPython.String(key), value), options);
    }

    static void Apply(Entry entry, ZKClientOptions options)
    {
        switch (entry.Key)
        {
            case "game_svr_id":
                options.GameServerId = entry.ToUInt64();
                break;
            case "connect_timeout_sec":
                options.ConnectTimeout = entry.ToInt32(options.ConnectTimeout);
                break;
            case "heartbeat_interval_sec":
                options.HeartbeatInterval = entry.ToInt32();
                break;
            case "resume_retry_count":
                options.ResumeRetryCount = entry.ToInt32();
                break;
            case "socket_send_buf_size":
                options.SocketSendBufferSize = entry.ToInt32(options.SocketSendBufferSize);
                break;
            case "socket_recv_buf_size":
                options.SocketReceiveBufferSize = entry.ToInt32(options.SocketReceiveBufferSize);
                break;
            case "use_compression":
                options.UseCompression = entry.ToBoolean();
                break;
            case "use_crypto":
                options.UseCrypto = entry.ToBoolean();
                break;
            case "use_sigpipe":
                entry.ToBoolean(); // Has no effect: this client gets no signal from a closed connection.
                break;
            case "use_kcp":
                options.UseKcp = entry.ToBoolean();
                break;
            case "kcp_no_delay":
                options.Kcp = options.Kcp with { NoDelay = entry.ToInt32() };
                break;
            case "kcp_interval":
                options.Kcp = options.Kcp with { Interval = entry.ToInt32() };
                break;
            case "kcp_resend":
                options.Kcp = options.Kcp with { Resend = entry.ToInt32() };
                break;
            case "kcp_flow":
                options.Kcp = options.Kcp with { NoCongestionControl = entry.ToInt32() };
                break;
            case "kcp_mtu":
                options.Kcp = options.Kcp with { Mtu = entry.ToInt32() };
                break;
            case "kcp_snd_wnd":
                options.Kcp = options.Kcp with { SendWindow = entry.ToInt32() };
                break;
            case "kcp_rcv_wnd":
                options.Kcp = options.Kcp with { ReceiveWindow = entry.ToInt32() };
                break;
            case "kcp_update_interval":
                options.KcpUpdateDelay = entry.ToInt32();
                break;
            case "Kcp_init_interval_sec":
                options.KcpConfirmTimeout = entry.ToInt32();
                break;
            case "server_public_key":
                options.ServerPublicKey = entry.ToPublicKey();
                break;
        }
    }

    readonly record struct Entry(string Key, BorrowedRef Value)
    {
        public ulong ToUInt64() =>
            TypeChecks.Is(Value, TypeFlags.IntSubclass) ? ScriptValues.ToUInt64(Value) : throw CreateTypeError();

        public int ToInt32(int defaultValue = UseDefault) =>
            (int)ToUInt64() is var number && number == UseDefault ? defaultValue : number;

        public bool ToBoolean() => ObjectMemory.Type(Value) == Builtins.Bool ? Value == Builtins.True : throw CreateTypeError();

        public byte[] ToPublicKey()
        {
            if (!TypeChecks.Is(Value, TypeFlags.BytesSubclass))
                throw CreateTypeError();
            byte[] key = FromPython.Bytes(Value).ToArray();
            return key.Length == Frames.Sodium.KeySize
                ? key
                : throw PyError.ValueError($"login_context {Key} must have {Frames.Sodium.KeySize} bytes");
        }

        PyError CreateTypeError() => PyError.TypeError($"login_context {Key} type error:{TypeNames.Of(Value)}");
    }
}
