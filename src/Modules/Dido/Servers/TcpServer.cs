using System.Net;
using System.Net.Sockets;
using Interpreter.Binding;

namespace Modules.Dido;

[PyType("dido.asio.tcp.Server", Doc = "Accepts TCP connections.")]
public sealed partial class TcpServer : Server
{
    Listener? listener;
    IPEndPoint localEndPoint = new(IPAddress.Any, 0);

    [Py]
    public TcpServer(IOContext ioc)
        : this((_IOContext)ioc) { }

    internal TcpServer(_IOContext loop)
        : base(loop) { }

    public override IPEndPoint LocalEndpoint() => localEndPoint;

    internal override bool IsOpen => listener is not null;

    private protected override ErrorCode Listen(IPEndPoint endpoint, Action<ErrorCode, Conn>? callback) =>
        Listen(
            endpoint,
            (error, socket) =>
            {
                var conn = new TcpConn(Ioc());
                if (socket is not null)
                    conn.Accept(socket);
                // Start the connection after the callback, so that a handler that the callback sets receives the first data.
                try
                {
                    callback?.Invoke(error, conn);
                }
                finally
                {
                    conn.Start();
                }
            },
            () => Callbacks.Release(callback)
        );

    /// <summary>
    /// Starts listening and passes each accepted socket to a callback. This method is for servers that add another protocol such
    /// as TLS.
    /// </summary>
    internal ErrorCode Listen(IPEndPoint endpoint, Action<ErrorCode, Socket?> acceptCallback, Action closeCallback)
    {
        if (listener is not null)
            return ErrorCode.AlreadyOpen;
        Socket? socket = null;
        try
        {
            socket = new(endpoint.AddressFamily, SocketType.Stream, ProtocolType.Tcp);
            // The address "::" stands for all addresses, including IPv4.
            if (endpoint.AddressFamily == AddressFamily.InterNetworkV6)
                socket.DualMode = true;
            // .NET sets the option that allows the socket to reuse an address whose old connections have not completely ended.
            socket.Bind(endpoint);
            socket.Listen(128);
        }
        catch (SocketException e)
        {
            socket?.Dispose();
            return SystemErrors.ToErrorCode(e.SocketErrorCode);
        }
        localEndPoint = (IPEndPoint)socket.LocalEndPoint!;
        listener = new(Ioc(), socket, acceptCallback, closeCallback);
        return default;
    }

    private protected override void StopListening()
    {
        listener?.Dispose();
        listener = null;
    }
}
