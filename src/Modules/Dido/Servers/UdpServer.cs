/*
 * Opens a UdpPort on the server's event loop and hands it the callback that receives the
 * connections; the server counts as open while it holds a port.
 */
using System.Net;
using System.Net.Sockets;
using Interpreter.Binding;

namespace Modules.Dido;

[PyType("dido.asio.udp.Server", Doc = "Creates a connection for each peer that sends a datagram.")]
public sealed partial class UdpServer : Server
{
    UdpPort? port;
    IPEndPoint localEndPoint = new(IPAddress.Any, 0);

    [Py]
    public UdpServer(IOContext ioc)
        : base(ioc) { }

    public override IPEndPoint LocalEndpoint() => localEndPoint;

    internal override bool IsOpen => port is not null;

    private protected override ErrorCode Listen(IPEndPoint endpoint, Action<ErrorCode, Conn>? callback)
    {
        // A second call fails here and leaves the open port as it is.
        if (port is not null)
            return ErrorCode.AlreadyOpen;
        try
        {
            port = UdpPort.Open(Ioc(), endpoint);
        }
        catch (SocketException e)
        {
            return SystemErrors.ToErrorCode(e.SocketErrorCode);
        }
        // Read back from the port, because binding to port 0 lets the system choose the number.
        localEndPoint = port.LocalEndPoint;
        port.Listen(callback);
        return default;
    }

    private protected override void StopListening()
    {
        port?.StopListening();
        port = null;
    }
}
