using System.Net.Sockets;
using Modules.Chrono;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

/// <summary>A listening TCP socket in the event loop. Each run accepts one connection.</summary>
sealed class Listener : WatchedSocket, IDisposable
{
    static readonly Duration retryDelay = Duration.FromMilliseconds(100);

    readonly Action<ErrorCode, Socket?> acceptCallback;
    readonly Action closeCallback;
    SteadyTimer? retryTimer;

    public Listener(_IOContext loop, Socket socket, Action<ErrorCode, Socket?> acceptCallback, Action closeCallback)
        : base(loop, socket)
    {
        (this.acceptCallback, this.closeCallback) = (acceptCallback, closeCallback);
        socket.Blocking = false;
        SetAwaitedEvents(Readiness.Read);
        loop.BeginWork();
    }

    public void Dispose()
    {
        retryTimer?.Dispose();
        StopWatching();
        Socket.Dispose();
        Loop.EndWork();
        closeCallback();
    }

    protected override bool OnReadable()
    {
        ErrorCode error = default;
        Socket? socket = null;
        try
        {
            socket = Socket.Accept();
        }
        catch (SocketException e) when (e.SocketErrorCode is SocketError.WouldBlock or SocketError.ConnectionAborted)
        {
            // The peer has already closed the connection.
            return false;
        }
        catch (SocketException e)
        {
            // Probably no descriptor is free. The peer stays in the queue, so an immediate retry would fail again and again.
            error = SystemErrors.ToErrorCode(e.SocketErrorCode);
            SetAwaitedEvents(Readiness.None);
            retryTimer = new(
                Loop,
                SteadyClock.Nanoseconds + retryDelay.ToNanoseconds(),
                retryDelay,
                _ => SetAwaitedEvents(Readiness.Read),
                1
            );
        }
        Log.Write(
            Level.Debug,
            $"{Log.GetId(this)} on_accept, ec:{error}, remote:{Endpoints.Describe(socket?.RemoteEndPoint)}, local:{Endpoints.Describe(Socket.LocalEndPoint)}"
        );
        acceptCallback(error, socket);
        return true;
    }
}
