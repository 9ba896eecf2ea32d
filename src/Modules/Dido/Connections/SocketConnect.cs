using System.Net;
using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>Connects a socket without blocking and reports the result, unless the object is disposed before.</summary>
sealed class SocketConnect : Watched, IDisposable
{
    readonly Action<ErrorCode> done;
    bool pending = true;

    public SocketConnect(_IOContext loop, Socket socket, IPEndPoint endpoint, Action<ErrorCode> done)
        : base(loop, socket)
    {
        this.done = done;
        loop.BeginWork();
        socket.Blocking = false;
        try
        {
            socket.Connect(endpoint);
            loop.Post(() => Finish(SocketError.Success));
        }
        catch (SocketException e) when (e.SocketErrorCode is SocketError.WouldBlock or SocketError.InProgress)
        {
            Await(Readiness.Write);
        }
        catch (SocketException e)
        {
            loop.Post(() => Finish(e.SocketErrorCode));
        }
    }

    public void Dispose()
    {
        if (!pending)
            return;
        pending = false;
        Unwatch();
        Loop.EndWork();
    }

    protected override bool OnReadable() => false;

    protected override bool OnWritable()
    {
        Finish((SocketError)(int)Socket.GetSocketOption(SocketOptionLevel.Socket, SocketOptionName.Error)!);
        return true;
    }

    void Finish(SocketError result)
    {
        if (!pending)
            return;
        Dispose();
        done(SystemErrors.From(result));
    }
}
