using System.Net;
using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>Connects a socket without blocking and reports the result, unless the object is disposed before.</summary>
sealed class SocketConnector : WatchedSocket, IDisposable
{
    readonly Action<ErrorCode> callback;
    bool isPending = true;

    public SocketConnector(_IOContext loop, Socket socket, IPEndPoint endpoint, Action<ErrorCode> callback)
        : base(loop, socket)
    {
        this.callback = callback;
        loop.BeginWork();
        socket.Blocking = false;
        try
        {
            socket.Connect(endpoint);
            loop.Post(() => Complete(SocketError.Success));
        }
        catch (SocketException e) when (e.SocketErrorCode is SocketError.WouldBlock or SocketError.InProgress)
        {
            SetAwaitedEvents(Readiness.Write);
        }
        catch (SocketException e)
        {
            loop.Post(() => Complete(e.SocketErrorCode));
        }
    }

    public void Dispose()
    {
        if (!isPending)
            return;
        isPending = false;
        StopWatching();
        Loop.EndWork();
    }

    protected override bool OnReadable() => false;

    protected override bool OnWritable()
    {
        Complete((SocketError)(int)Socket.GetSocketOption(SocketOptionLevel.Socket, SocketOptionName.Error)!);
        return true;
    }

    void Complete(SocketError result)
    {
        if (!isPending)
            return;
        Dispose();
        callback(SystemErrors.ToErrorCode(result));
    }
}
