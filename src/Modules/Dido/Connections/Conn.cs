using System.Net;
using System.Net.Sockets;
using Interpreter.Binding;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

/// <summary>
/// A socket with a queue of writes and a continuous read. Sent bytes get no additional framing. Received bytes are passed on in
/// the chunks that the socket delivers, or in chunks of <see cref="Watermark"/> bytes. A closed connection cannot be used
/// again.
/// </summary>
/// <remarks>
/// The event loop calls the callbacks. They may close, replace or release the connection that calls them. If scripts release a
/// connection, its pending operations end without callbacks. A pending connect keeps a connection alive, and so do callbacks of
/// scripts that refer to the connection.
/// </remarks>
[PyType("dido.asio._Conn")]
public abstract partial class Conn : IChannelUser, IPyDependent, IDisposable
{
    readonly _IOContext loop;
    IChannel? channel;
    ConnStatus status;

    /// <summary>Whether the event loop may read and write.</summary>
    bool isOpen;
    IPEndPoint? remoteEndPoint;
    IPEndPoint? localEndPoint;

    /// <summary>The error that occurred when the socket was opened or bound. The next connect fails with this error.</summary>
    ErrorCode socketError;

    private protected Conn(_IOContext loop)
    {
        this.loop = loop;
        sentNotification = new(this);
    }

    IPyInstance IPyDependent.Owner => loop;

    /// <summary>Gets the socket once it is open. If the connection has a channel, the channel owns the socket.</summary>
    private protected Socket? Socket { get; private set; }

    [Py("Status")]
    public static readonly Type StatusType = typeof(ConnStatus);

    [Py(Doc = "Returns the status of the connection.")]
    public ConnStatus Status() => status;

    [Py(Doc = "Returns the address of the peer.")]
    public IPEndPoint Remote() => remoteEndPoint ?? new(IPAddress.Any, 0);

    [Py(Doc = "Returns the local address.")]
    public IPEndPoint Local() => localEndPoint ?? new(IPAddress.Any, 0);

    [Py(Doc = "Returns the event loop.")]
    public _IOContext Ioc() => loop;

    /// <summary>Opens an IPv4 socket.</summary>
    [Py(Doc = "Opens the socket.")]
    public void Open() => Open(AddressFamily.InterNetwork);

    /// <summary>Binds the socket to a local endpoint. Opens the socket first if it is not open.</summary>
    [Py(Doc = "Binds the socket to a local address.")]
    public void Bind(IPEndPoint endpoint)
    {
        if (!Open(endpoint.AddressFamily))
            return;
        try
        {
            Socket!.Bind(endpoint);
            localEndPoint = (IPEndPoint?)Socket.LocalEndPoint;
        }
        catch (SocketException e)
        {
            socketError = SystemErrors.ToErrorCode(e.SocketErrorCode);
        }
    }

    [Py(Doc = "Closes the connection. The callbacks of pending operations receive an error.")]
    public ErrorCode Close()
    {
        if (status == ConnStatus.Connecting)
            EndConnect(ErrorCode.Aborted);
        else
            Fail(ErrorCode.Aborted);
        return default;
    }

    /// <summary>
    /// Closes the connection without calling callbacks. Called when no script refers to the connection any more, or by the owner
    /// of a connection that scripts cannot access.
    /// </summary>
    public virtual void Dispose()
    {
        Log.Write(Level.Trace, $"{Log.GetId(this)} destructed.");
        CloseSocket();
        DiscardSends();
        GC.SuppressFinalize(this);
    }

    private protected abstract Socket CreateSocket(AddressFamily family);

    /// <summary>Creates the channel that transmits the bytes over a connected socket.</summary>
    private protected virtual IChannel CreateChannel(Socket socket) => new SocketChannel(loop, socket, this);

    bool Open(AddressFamily family)
    {
        try
        {
            Socket ??= CreateSocket(family);
        }
        catch (SocketException e)
        {
            socketError = SystemErrors.ToErrorCode(e.SocketErrorCode);
        }
        return !socketError.Failed;
    }

    /// <summary>
    /// Takes ownership of a connected socket. The event loop neither reads nor writes before <see cref="Start"/> is called.
    /// </summary>
    internal void Accept(Socket socket)
    {
        Socket = socket;
        remoteEndPoint = (IPEndPoint?)socket.RemoteEndPoint;
        Establish();
    }

    /// <summary>Takes ownership of a channel that has no separate socket.</summary>
    internal void Accept(IChannel channel, IPEndPoint remoteEndPoint, IPEndPoint localEndPoint)
    {
        (this.channel, this.remoteEndPoint, this.localEndPoint) = (channel, remoteEndPoint, localEndPoint);
        Establish();
    }

    void Establish()
    {
        if (Socket is not null)
        {
            localEndPoint = (IPEndPoint?)Socket.LocalEndPoint;
            channel ??= CreateChannel(Socket);
        }
        status = ConnStatus.Established;
        loop.KeepAlive(receiveHandler);
        Log.Write(
            Level.Debug,
            $"{Log.GetId(this)} {EstablishedMessage}, remote:{Endpoints.Describe(remoteEndPoint)}, local:{Endpoints.Describe(localEndPoint)}"
        );
    }

    private protected virtual string EstablishedMessage => "connection established";

    /// <summary>Starts reading and writing on an established connection.</summary>
    internal void Start()
    {
        if (status != ConnStatus.Established || isOpen)
            return;
        isOpen = true;
        Receive();
        SendNext();
    }

    /// <summary>Closes the connection, if it is not closed yet, and cancels the queued writes.</summary>
    void Fail(ErrorCode error)
    {
        if (status == ConnStatus.Closed)
            return;
        CloseWithLog();
        FailSends(error);
    }

    void CloseWithLog()
    {
        Log.Write(Level.Debug, $"{Log.GetId(this)} connection closed");
        CloseSocket();
    }

    void CloseSocket()
    {
        status = ConnStatus.Closed;
        isOpen = false;
        connectStep?.Dispose();
        connectStep = null;
        channel?.Close();
        Socket?.Dispose();
        EndReceiving();
    }
}
