/*
 * Runs TLS over a TCP socket, with the handshake as an extra step before the connection is
 * reported as established. A client gets there through OnConnected or SecureBlocking, an accepted
 * socket through AcceptWithHandshake, and each creates the TlsChannel that encrypts the data. The
 * channel shares this connection's PeerVerifier, so verification settings only count if they are
 * made before the peer's certificate is checked.
 */
using System.Net.Sockets;
using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.Dido;

[PyType("dido.asio.ssl.Conn", Doc = "A TLS connection. A client verifies the certificate and the host name of its peer.")]
public sealed partial class SslConn : Conn
{
    readonly TlsContext context;
    readonly PeerVerifier verifier;

    /// <summary>Keeps the context alive, because its script callbacks are released with it.</summary>
    readonly PyObject? contextReference;
    TlsChannel? tlsChannel;

    [Py]
    public SslConn(IOContext ioc, TlsContext context)
        : this(ioc, context, isServer: false) { }

    internal SslConn(_IOContext loop, TlsContext context, bool isServer)
        : base(loop)
    {
        this.context = context;
        contextReference = ScriptReference.Create(context);
        verifier = new(context, isServer);
    }

    [Py(Doc = "Sets how the certificate of the peer is verified.")]
    public void SetVerifyMode(int mode) => verifier.Mode = (VerifyMode)mode;

    /// <summary>
    /// With a depth of 1, a chain of three certificates passes and a chain of four is too long. A
    /// verify callback is told of this as an error and can still accept.
    /// </summary>
    [Py(Doc = "Sets the maximum length of the peer's certificate chain.")]
    public void SetVerifyDepth(int depth) => verifier.Depth = depth;

    /// <summary>
    /// Lasts for one asynchronous handshake: TlsChannel clears the callback before it reports the
    /// result, and later handshakes use the context's callback unless this is called again.
    /// </summary>
    [Py(
        Doc = "Sets a function that decides whether a certificate is accepted. It receives the result so far and a VerifyContext."
    )]
    public void SetVerifyCallback(PyFunction<bool> callback) => verifier.SetCallback(callback);

    public override void Dispose()
    {
        base.Dispose();
        verifier.SetCallback(null);
        contextReference?.Dispose();
    }

    /// <summary>Takes ownership of an accepted socket and performs the server's side of the handshake.</summary>
    /// <param name="timeout">The maximum duration of the handshake. Some peers connect, but never send anything.</param>
    internal void AcceptWithHandshake(Socket socket, Duration timeout, Action<ErrorCode> callback)
    {
        socket.NoDelay = true;
        tlsChannel = new(Ioc(), socket, this, verifier);
        SteadyTimer? timeoutTimer = null;
        // Reached from the handshake or from the timer. A result disposes the timer, and a timeout
        // closes the channel, which drops a handshake result that arrives later.
        void Complete(ErrorCode error)
        {
            timeoutTimer?.Dispose();
            if (error.Failed)
            {
                tlsChannel.Close();
                Close();
            }
            else
                Accept(socket);
            callback(error);
        }
        long deadline = Recurrence.AddClamped(SteadyClock.Nanoseconds, timeout.ToNanoseconds());
        timeoutTimer = new(Ioc(), deadline, timeout, _ => Complete(SystemErrors.ToErrorCode(SocketError.TimedOut)), 1);
        tlsChannel.StartHandshake(stream => stream.AuthenticateAsServerAsync(context.ForServer(verifier)), Complete);
    }

    private protected override Socket CreateSocket(AddressFamily family) => new(family, SocketType.Stream, ProtocolType.Tcp);

    private protected override string EstablishedMessage => "ssl connection established";

    /// <summary>
    /// Keeps the channel that performed the handshake, because a new one would have no TLS session.
    /// </summary>
    private protected override IChannel CreateChannel(Socket socket) => tlsChannel ??= new(Ioc(), socket, this, verifier);

    private protected override void OnConnected()
    {
        Socket!.NoDelay = true;
        // Replaces any earlier channel, which is bound to its own socket and session.
        tlsChannel = new(Ioc(), Socket, this, verifier);
        SetStep(tlsChannel);
        tlsChannel.StartHandshake(
            stream => stream.AuthenticateAsClientAsync(context.ForClient(HostName!, verifier)),
            error => EndConnect(error, reportSendsFirst: false)
        );
    }

    private protected override ErrorCode SecureBlocking()
    {
        Socket!.NoDelay = true;
        tlsChannel = new(Ioc(), Socket, this, verifier);
        ErrorCode error = tlsChannel.HandshakeBlocking(stream =>
            stream.AuthenticateAsClient(context.ForClient(HostName!, verifier))
        );
        // This closes the socket too.
        if (error.Failed)
            tlsChannel.Close();
        return error;
    }
}
