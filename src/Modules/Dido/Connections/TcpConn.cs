using System.Net.Sockets;
using Interpreter.Binding;

namespace Modules.Dido;

[PyType("dido.asio.tcp.Conn", Doc = "A TCP connection.")]
public sealed partial class TcpConn : Conn
{
    [Py]
    public TcpConn(IOContext ioc)
        : this((_IOContext)ioc) { }

    internal TcpConn(_IOContext loop)
        : base(loop) { }

    private protected override Socket CreateSocket(AddressFamily family) => new(family, SocketType.Stream, ProtocolType.Tcp);
}
