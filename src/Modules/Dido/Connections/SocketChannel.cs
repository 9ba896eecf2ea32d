using System.Net.Sockets;

namespace Modules.Dido;

/// <summary>
/// A channel over a non-blocking TCP socket, or over a UDP socket with one peer. The event loop reports when the socket is ready.
/// </summary>
sealed class SocketChannel : WatchedSocket, IChannel
{
    readonly IChannelUser user;
    readonly bool isStream;
    Memory<byte> target;
    bool isReceiving;
    SendBuffer? pendingSend;

    public SocketChannel(_IOContext loop, Socket socket, IChannelUser user)
        : base(loop, socket)
    {
        this.user = user;
        isStream = socket.SocketType == SocketType.Stream;
        socket.Blocking = false;
    }

    public void Receive(Memory<byte> target)
    {
        this.target = target;
        isReceiving = true;
        UpdateAwaitedEvents();
    }

    public int TrySend(ReadOnlySpan<byte> data, out ErrorCode error)
    {
        int sent = Socket.Send(data, SocketFlags.None, out SocketError result);
        error = result is SocketError.Success or SocketError.WouldBlock ? default : SystemErrors.ToErrorCode(result);
        return result == SocketError.Success ? sent : 0;
    }

    public bool Send(SendBuffer data, out ErrorCode error)
    {
        if (Write(data, out error))
            return true;
        pendingSend = data;
        UpdateAwaitedEvents();
        return false;
    }

    public void Close()
    {
        StopWatching();
        (isReceiving, pendingSend) = (false, null);
        Socket.Dispose();
    }

    public int ReceiveBlocking(Span<byte> target, out ErrorCode error)
    {
        while (true)
        {
            if (Read(target, out int size, out error))
                return size;
            Socket.Poll(-1, SelectMode.SelectRead);
        }
    }

    /// <summary>
    /// Waits for the pending read and immediately notifies the <see cref="IChannelUser"/>. Returns false if no read is pending.
    /// </summary>
    public bool CompleteReceive()
    {
        if (!isReceiving)
            return false;
        while (!OnReadable())
            Socket.Poll(-1, SelectMode.SelectRead);
        return true;
    }

    public bool CompleteSend(out ErrorCode error)
    {
        error = default;
        if (pendingSend is not { } data)
            return false;
        SendBlocking(data, out error);
        pendingSend = null;
        UpdateAwaitedEvents();
        return true;
    }

    public void SendBlocking(SendBuffer data, out ErrorCode error)
    {
        while (!Write(data, out error))
            Socket.Poll(-1, SelectMode.SelectWrite);
    }

    protected override bool OnReadable()
    {
        if (!isReceiving)
            SetAwaitedEvents(AwaitedEvents & ~Readiness.Read);
        if (!isReceiving || !Read(target.Span, out int size, out ErrorCode error))
            return false;
        isReceiving = false;
        // If the buffer is full, more data is probably available.
        if (size == target.Length)
            Signal(Readiness.Read);
        user.OnReceived(error, size);
        return true;
    }

    protected override bool OnWritable()
    {
        if (pendingSend is null || !Write(pendingSend, out ErrorCode error))
            return false;
        pendingSend = null;
        UpdateAwaitedEvents();
        user.OnSent(error);
        return true;
    }

    /// <summary>
    /// Sets which events of the socket the loop waits for. A socket that has been read remains watched, because the next read
    /// follows soon and each change costs a system call.
    /// </summary>
    void UpdateAwaitedEvents() =>
        SetAwaitedEvents(
            (isReceiving ? Readiness.Read : AwaitedEvents & Readiness.Read)
                | (pendingSend is not null ? Readiness.Write : Readiness.None)
        );

    bool Read(Span<byte> target, out int size, out ErrorCode error)
    {
        size = Socket.Receive(target, SocketFlags.None, out SocketError result);
        error =
            result != SocketError.Success ? SystemErrors.ToErrorCode(result)
            : size == 0 && isStream ? ErrorCode.EndOfFile
            : default;
        return result != SocketError.WouldBlock;
    }

    /// <summary>Writes data until the socket would block. Returns true if all data is written or an error has occurred.</summary>
    bool Write(SendBuffer data, out ErrorCode error)
    {
        do
        {
            SocketError result = data.Write(Socket);
            if (result == SocketError.WouldBlock)
            {
                error = default;
                return false;
            }
            error = SystemErrors.ToErrorCode(result);
        } while (!error.Failed && !data.IsComplete);
        return true;
    }
}
