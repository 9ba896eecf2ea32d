using System.Net;
using System.Net.Sockets;
using Interpreter.Binding;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

/// <summary>
/// A socket with a queue of writes and a continuous read. Sent bytes are written unchanged. Received bytes are passed on in the
/// chunks that the socket delivers, or in chunks of <see cref="Watermark"/> bytes. A closed connection cannot be used again.
/// </summary>
/// <remarks>
/// The event loop calls the callbacks. They may close, replace or release the connection that calls them. If scripts release a
/// connection, its pending operations end without callbacks. Only a pending connect keeps a connection alive.
/// </remarks>
[PyType("dido.asio._Conn")]
public abstract partial class Conn : IChannelUser, IPyPart, IDisposable
{
    readonly _IOContext loop;
    IChannel? channel;
    ConnStatus status;

    /// <summary>Whether reading and writing are allowed.</summary>
    bool open;
    IPEndPoint? remote;
    IPEndPoint? local;

    /// <summary>The error that occurred when the socket was opened or bound. The next connect fails with this error.</summary>
    ErrorCode socketError;

    private protected Conn(_IOContext loop)
    {
        this.loop = loop;
        sentNotice = new(this);
    }

    IPyInstance IPyPart.Whole => loop;

    /// <summary>Gets the socket once it is open. If the connection has a channel, the channel owns the socket.</summary>
    private protected Socket? Socket { get; private set; }

    [Py("Status")]
    public static readonly Type StatusType = typeof(ConnStatus);

    [Py(Doc = "How far the connection is.")]
    public ConnStatus Status() => status;

    [Py(Doc = "The address of the other side.")]
    public IPEndPoint Remote() => remote ?? new(IPAddress.Any, 0);

    [Py(Doc = "The address of this side.")]
    public IPEndPoint Local() => local ?? new(IPAddress.Any, 0);

    [Py(Doc = "The loop that it belongs to.")]
    public _IOContext Ioc() => loop;

    /// <summary>Opens an IPv4 socket.</summary>
    [Py(Doc = "Makes its socket.")]
    public void Open() => Open(AddressFamily.InterNetwork);

    /// <summary>Binds the socket to a local endpoint. Opens the socket first if it is not open.</summary>
    [Py(Doc = "Gives this side an address.")]
    public void Bind(IPEndPoint endpoint)
    {
        if (!Open(endpoint.AddressFamily))
            return;
        try
        {
            Socket!.Bind(endpoint);
            local = (IPEndPoint?)Socket.LocalEndPoint;
        }
        catch (SocketException e)
        {
            socketError = SystemErrors.From(e.SocketErrorCode);
        }
    }

    [Py(Doc = "Ends the connection; whoever waits is told.")]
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
        Log.Write(Level.Trace, $"{Log.Id(this)} destructed.");
        CloseSocket();
        DropSends();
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
            socketError = SystemErrors.From(e.SocketErrorCode);
        }
        return !socketError.Failed;
    }

    /// <summary>
    /// Takes ownership of a connected socket. The connection neither reads nor writes before <see cref="Start"/> is called.
    /// </summary>
    internal void Accept(Socket socket)
    {
        Socket = socket;
        remote = (IPEndPoint?)socket.RemoteEndPoint;
        Establish();
    }

    /// <summary>Takes ownership of a channel that has no separate socket.</summary>
    internal void Accept(IChannel channel, IPEndPoint remote, IPEndPoint local)
    {
        (this.channel, this.remote, this.local) = (channel, remote, local);
        Establish();
    }

    void Establish()
    {
        if (Socket is not null)
        {
            local = (IPEndPoint?)Socket.LocalEndPoint;
            channel ??= CreateChannel(Socket);
        }
        status = ConnStatus.Established;
        loop.Keep(receiveHandler);
        Log.Write(
            Level.Debug,
            $"{Log.Id(this)} {EstablishedText}, remote:{Endpoints.Describe(remote)}, local:{Endpoints.Describe(local)}"
        );
    }

    private protected virtual string EstablishedText => "connection established";

    /// <summary>Starts reading and writing on an established connection.</summary>
    internal void Start()
    {
        if (status != ConnStatus.Established || open)
            return;
        open = true;
        Receive();
        SendNext();
    }

    /// <summary>Closes the connection, if it is not closed yet, and cancels the queued writes.</summary>
    void Fail(ErrorCode error)
    {
        if (status == ConnStatus.Closed)
            return;
        Shut();
        FailSends(error);
    }

    void Shut()
    {
        Log.Write(Level.Debug, $"{Log.Id(this)} connection closed");
        CloseSocket();
    }

    void CloseSocket()
    {
        status = ConnStatus.Closed;
        open = false;
        connectStep?.Dispose();
        connectStep = null;
        channel?.Close();
        Socket?.Dispose();
        EndReceiving();
    }
}
