using System.Net.Sockets;
using Modules.Chrono;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

/// <summary>A listening TCP socket in the event loop. Each run accepts one connection.</summary>
sealed class Listener : Watched, IDisposable
{
    static readonly Duration pause = Duration.FromMilliseconds(100);

    readonly Action<ErrorCode, Socket?> accepted;
    readonly Action closed;
    SteadyTimer? retry;

    public Listener(_IOContext loop, Socket socket, Action<ErrorCode, Socket?> accepted, Action closed)
        : base(loop, socket)
    {
        (this.accepted, this.closed) = (accepted, closed);
        socket.Blocking = false;
        Await(Readiness.Read);
        loop.BeginWork();
    }

    public void Dispose()
    {
        retry?.Dispose();
        Unwatch();
        Socket.Dispose();
        Loop.EndWork();
        closed();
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
            error = SystemErrors.From(e.SocketErrorCode);
            Await(Readiness.None);
            retry = new(Loop, SteadyClock.Nanoseconds + pause.ToNanoseconds(), pause, _ => Await(Readiness.Read), 1);
        }
        Log.Write(
            Level.Debug,
            $"{Log.Id(this)} on_accept, ec:{error}, remote:{Endpoints.Describe(socket?.RemoteEndPoint)}, local:{Endpoints.Describe(Socket.LocalEndPoint)}"
        );
        accepted(error, socket);
        return true;
    }
}
