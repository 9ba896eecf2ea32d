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
    const int AsUsual = -1;

    /// <exception cref="PyError">A value has the wrong type.</exception>
    public static void Apply(BorrowedRef dict, ZKClientOptions options)
    {
        foreach (var (key, value) in new PyEntries(dict))
            if (Kinds.Is(key, TypeFlags.StringSubclass))
                Apply(new Entry(FromPython.String(key), value), options);
    }

    static void Apply(Entry entry, ZKClientOptions options)
    {
        switch (entry.Key)
        {
            case "game_svr_id":
                options.GameServerId = entry.Bits();
                break;
            case "connect_timeout_sec":
                options.ConnectTimeout = entry.Int(options.ConnectTimeout);
                break;
            case "heartbeat_interval_sec":
                options.HeartbeatInterval = entry.Int();
                break;
            case "resume_retry_count":
                options.ResumeRetryCount = entry.Int();
                break;
            case "socket_send_buf_size":
                options.SocketSendBufferSize = entry.Int(options.SocketSendBufferSize);
                break;
            case "socket_recv_buf_size":
                options.SocketReceiveBufferSize = entry.Int(options.SocketReceiveBufferSize);
                break;
            case "use_compression":
                options.UseCompression = entry.Flag();
                break;
            case "use_crypto":
                options.UseCrypto = entry.Flag();
                break;
            case "use_sigpipe":
                entry.Flag(); // Has no effect: this client gets no signal from a closed connection.
                break;
            case "use_kcp":
                options.UseKcp = entry.Flag();
                break;
            case "kcp_no_delay":
                options.Kcp = options.Kcp with { NoDelay = entry.Int() };
                break;
            case "kcp_interval":
                options.Kcp = options.Kcp with { Interval = entry.Int() };
                break;
            case "kcp_resend":
                options.Kcp = options.Kcp with { Resend = entry.Int() };
                break;
            case "kcp_flow":
                options.Kcp = options.Kcp with { NoCongestionControl = entry.Int() };
                break;
            case "kcp_mtu":
                options.Kcp = options.Kcp with { Mtu = entry.Int() };
                break;
            case "kcp_snd_wnd":
                options.Kcp = options.Kcp with { SendWindow = entry.Int() };
                break;
            case "kcp_rcv_wnd":
                options.Kcp = options.Kcp with { ReceiveWindow = entry.Int() };
                break;
            case "kcp_update_interval":
                options.KcpUpdateDelay = entry.Int();
                break;
            case "Kcp_init_interval_sec":
                options.KcpConfirmTimeout = entry.Int();
                break;
            case "server_public_key":
                options.ServerPublicKey = entry.PublicKey();
                break;
        }
    }

    readonly record struct Entry(string Key, BorrowedRef Value)
    {
        public ulong Bits() => Kinds.Is(Value, TypeFlags.IntSubclass) ? ScriptValues.Bits(Value) : throw WrongType();

        public int Int(int usual = AsUsual) => (int)Bits() is var number && number == AsUsual ? usual : number;

        public bool Flag() => InPlace.Type(Value) == Known.Bool ? Value == Known.True : throw WrongType();

        public byte[] PublicKey()
        {
            if (!Kinds.Is(Value, TypeFlags.BytesSubclass))
                throw WrongType();
            byte[] key = FromPython.Bytes(Value).ToArray();
            return key.Length == Frames.Sodium.KeySize
                ? key
                : throw PyError.ValueError($"login_context {Key} must have {Frames.Sodium.KeySize} bytes");
        }

        PyError WrongType() => PyError.TypeError($"login_context {Key} type error:{TypeNames.Of(Value)}");
    }
}
