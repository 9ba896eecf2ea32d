using System.Net.Sockets;
using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.Dido;

[PyType("dido.asio.ssl.Conn", Doc = "A TLS connection. As a client it checks the peer's certificate and name.")]
public sealed partial class SslConn : Conn
{
    readonly TlsContext context;
    readonly PeerCheck check;

    /// <summary>Keeps the context alive, because the script callbacks of the context end with it.</summary>
    readonly PyObject? contextHold;
    TlsChannel? tls;

    [Py]
    public SslConn(IOContext ioc, TlsContext context)
        : this(ioc, context, isServer: false) { }

    internal SslConn(_IOContext loop, TlsContext context, bool isServer)
        : base(loop)
    {
        this.context = context;
        contextHold = ScriptHold.On(context);
        check = new(context, isServer);
    }

    [Py(Doc = "Sets how the other side's certificate is checked.")]
    public void SetVerifyMode(int mode) => check.Mode = (VerifyMode)mode;

    [Py(Doc = "Sets how long its chain of certificates may be.")]
    public void SetVerifyDepth(int depth) => check.Depth = depth;

    [Py(Doc = "The callable gets whether a certificate is good so far, and a VerifyContext, and returns whether to accept it.")]
    public void SetVerifyCallback(PyFunction<bool> callback) => check.SetCallback(callback);

    public override void Dispose()
    {
        base.Dispose();
        check.SetCallback(null);
        contextHold?.Dispose();
    }

    /// <summary>Takes ownership of an accepted socket and performs the server's side of the handshake.</summary>
    /// <param name="patience">The maximum duration of the handshake. Some peers connect, but never send anything.</param>
    internal void AcceptSecurely(Socket socket, Duration patience, Action<ErrorCode> done)
    {
        socket.NoDelay = true;
        tls = new(Ioc(), socket, this, check);
        SteadyTimer? limit = null;
        void End(ErrorCode error)
        {
            limit?.Dispose();
            if (error.Failed)
            {
                tls.Close();
                Close();
            }
            else
                Accept(socket);
            done(error);
        }
        long end = DueTimes.Later(SteadyClock.Nanoseconds, patience.ToNanoseconds());
        limit = new(Ioc(), end, patience, _ => End(SystemErrors.From(SocketError.TimedOut)), 1);
        tls.Handshake(stream => stream.AuthenticateAsServerAsync(context.ForServer(check)), End);
    }

    private protected override Socket CreateSocket(AddressFamily family) => new(family, SocketType.Stream, ProtocolType.Tcp);

    private protected override string EstablishedText => "ssl connection established";

    private protected override IChannel CreateChannel(Socket socket) => tls ??= new(Ioc(), socket, this, check);

    private protected override void OnConnected()
    {
        Socket!.NoDelay = true;
        tls = new(Ioc(), Socket, this, check);
        SetStep(tls);
        tls.Handshake(
            stream => stream.AuthenticateAsClientAsync(context.ForClient(HostName!, check)),
            error => EndConnect(error, tellSendsFirst: false)
        );
    }

    private protected override ErrorCode SecureNow()
    {
        Socket!.NoDelay = true;
        tls = new(Ioc(), Socket, this, check);
        ErrorCode error = tls.HandshakeNow(stream => stream.AuthenticateAsClient(context.ForClient(HostName!, check)));
        if (error.Failed)
            tls.Close();
        return error;
    }
}
