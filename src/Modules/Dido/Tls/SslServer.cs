/*
 * Accepts TCP connections through an inner TcpServer and passes each one on only when its TLS
 * handshake has ended, whether it succeeded or not. Listen wraps every accepted socket in an
 * SslConn, which runs the handshake with a time limit, and PassConnection then calls the user's
 * callback and starts the connection. Open state and local endpoint are those of the inner server.
 */
using System.Net;
using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.Dido;

[PyType("dido.asio.ssl.Server", Doc = "Accepts TLS connections.")]
public sealed partial class SslServer : Server
{
    readonly TlsContext context;
    readonly PyObject? contextReference;
    readonly TcpServer tcpServer;

    [Py]
    public SslServer(IOContext ioc, TlsContext context)
        : this((_IOContext)ioc, context) { }

    internal SslServer(_IOContext loop, TlsContext context)
        : base(loop)
    {
        this.context = context;
        contextReference = ScriptReference.Create(context);
        tcpServer = new(loop);
    }

    /// <summary>Gets the function that returns the maximum duration of the TLS handshake of a new connection.</summary>
    internal Func<Duration> HandshakeTimeout { get; init; } = () => new(60, Unit.Seconds);

    public override IPEndPoint LocalEndpoint() => tcpServer.LocalEndpoint();

    internal override bool IsOpen => tcpServer.IsOpen;

    private protected override ErrorCode Listen(IPEndPoint endpoint, Action<ErrorCode, Conn>? callback)
    {
        // Shared by the delegates of this one Listen call. Once it is true, the callback has been
        // released, so a handshake that ends later must close its connection instead of invoking
        // it.
        bool isClosed = false;
        return tcpServer.Listen(
            endpoint,
            (error, socket) =>
            {
                var conn = new SslConn(Ioc(), context, isServer: true);
                // Without a socket there is nothing to secure, so the callback gets the error with
                // an unconnected SslConn.
                if (socket is null)
                    callback?.Invoke(error, conn);
                else
                    conn.AcceptWithHandshake(
                        socket,
                        HandshakeTimeout(),
                        result =>
                        {
                            // The server may have been closed during the handshake.
                            if (isClosed)
                                conn.Close();
                            else
                                PassConnection(result, conn, callback);
                        }
                    );
            },
            () =>
            {
                isClosed = true;
                Callbacks.Release(callback);
            }
        );
    }

    private protected override void StopListening() => tcpServer.Close();

    static void PassConnection(ErrorCode error, SslConn conn, Action<ErrorCode, Conn>? callback)
    {
        try
        {
            callback?.Invoke(error, conn);
        }
        finally
        {
            // Starting comes after the callback, so that its changes to the connection are made
            // first, and in a finally block, so that an exception does not skip it.
            conn.Start();
        }
    }
}
