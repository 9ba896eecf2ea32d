using System.Net.Sockets;
using Interpreter.Binding;

namespace Modules.Dido;

[PyType("dido.asio.udp.Conn", Doc = "A UDP socket with a single peer. Each send call sends one datagram.")]
public sealed partial class UdpConn : Conn
{
    [Py]
    public UdpConn(IOContext ioc)
        : this((_IOContext)ioc) { }

    internal UdpConn(_IOContext loop)
        : base(loop) { }

    private protected override Socket CreateSocket(AddressFamily family) => new(family, SocketType.Dgram, ProtocolType.Udp);
}
