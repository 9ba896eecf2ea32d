using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Chrono;

namespace Modules.Dido;

[PyModule(
    "dido",
    Doc = "Connections, servers, HTTP and timers that run in an event loop of the script.",
    Naming = PyNaming.SnakeCase
)]
public static partial class DidoModule { }

[PyModule("dido.asio")]
public static partial class AsioModule
{
    [Py(Doc = "Always 0: the interpreter lock is never released while the loop runs.")]
    public static int ConcurrencyMode() => 0;

    [Py(
        Doc = "Calls the handler with the time at the start and after each interval, as long as the script refers to the timer. "
            + "Repeat -1 means no limit."
    )]
    public static LoopTimer AddTimer(
        IOContext ioc,
        BorrowedRef start,
        AnyDuration interval,
        Action<TimePoint>? handler,
        int repeat = -1
    )
    {
        TimePoint point = PyConvert<TimePoint>.Matches(start, exact: true)
            ? PyConvert<TimePoint>.Read(start)
            : new(default, ClockKind.Local);
        long startTime = point.SinceEpoch.ToNanoseconds();
        return point.Clock switch
        {
            ClockKind.Steady => new SteadyTimer(ioc, startTime, interval, handler, repeat),
            ClockKind.System => new SystemTimer(ioc, startTime, interval, handler, repeat),
            _ => throw new InvalidOperationException("Invalid argument start time point."),
        };
    }
}

[PyModule("dido.asio.tcp")]
public static partial class TcpModule { }

[PyModule("dido.asio.udp")]
public static partial class UdpModule { }

[PyModule("dido.asio.ssl", Doc = "TLS connections and servers.")]
public static partial class SslModule
{
    [Py("verify_none")]
    public const int VerifyNone = (int)VerifyMode.None;

    [Py("verify_peer")]
    public const int VerifyPeer = (int)VerifyMode.Peer;

    [Py("verify_fail_if_no_peer_cert")]
    public const int VerifyFailIfNoPeerCert = (int)VerifyMode.FailIfNoPeerCertificate;

    [Py("verify_client_once")]
    public const int VerifyClientOnce = (int)VerifyMode.ClientOnce;
}
