using System.Net;
using System.Net.Sockets;
using Interpreter.Binding;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

/// <summary>
/// One socket with a queue of writes and an endless read. What a script sends is written unchanged; what arrives is handed
/// over in the chunks that the socket delivers, or in chunks of <see cref="Watermark"/> bytes. A closed connection is not
/// used again.
/// </summary>
/// <remarks>
/// Callbacks run inside the event loop's calls and may close, replace or drop the connection that calls them. A connection
/// that scripts have dropped ends what it had pending without a word, except a connect, which keeps it alive.
/// </remarks>
[PyType("dido.asio._Conn")]
public abstract partial class Conn : IChannelUser, IPyPart, IDisposable
{
    readonly _IOContext loop;
    IChannel? channel;
    ConnStatus status;

    /// <summary>Reading and writing are allowed.</summary>
    bool open;
    IPEndPoint? remote;
    IPEndPoint? local;

    /// <summary>Why the socket could not be opened or bound: the connect that follows ends with it.</summary>
    ErrorCode socketError;

    private protected Conn(_IOContext loop)
    {
        this.loop = loop;
        sentNotice = new(this);
    }

    IPyInstance IPyPart.Whole => loop;

    /// <summary>The socket once it is open. The channel owns it from the moment when there is one.</summary>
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

    /// <summary>Binds the socket to a local endpoint, opening it first if it is not open.</summary>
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

    /// <summary>The last script reference has gone, or the owner of a connection that scripts never saw is done with it.</summary>
    public virtual void Dispose()
    {
        Log.Write(Level.Trace, $"{Log.Id(this)} destructed.");
        CloseSocket();
        DropSends();
        GC.SuppressFinalize(this);
    }

    private protected abstract Socket CreateSocket(AddressFamily family);

    /// <summary>What carries the bytes over a connected socket.</summary>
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

    /// <summary>Takes over a connected socket. The connection neither reads nor writes before <see cref="Start"/>.</summary>
    internal void Accept(Socket socket)
    {
        Socket = socket;
        remote = (IPEndPoint?)socket.RemoteEndPoint;
        Establish();
    }

    /// <summary>Takes over a channel that is not a socket of its own.</summary>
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

    /// <summary>Lets an established connection read and write.</summary>
    internal void Start()
    {
        if (status != ConnStatus.Established || open)
            return;
        open = true;
        Receive();
        SendNext();
    }

    /// <summary>Closes the connection, if it is not closed yet, and gives up what waits to be written.</summary>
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
