using System.Net.Security;
using System.Net.Sockets;
using System.Text;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

/// <summary>
/// TLS over a socket. .NET's implementation is asynchronous; here each step of it runs when the event loop has moved the
/// socket's bytes, and what it ends with comes back through the loop's queue.
/// </summary>
sealed class TlsChannel : IChannel, IDisposable
{
    /// <summary>So much goes to TLS at once, so that it can be told how much has left.</summary>
    const int LargestWrite = 64 * 1024;

    readonly _IOContext loop;
    readonly IChannelUser user;
    readonly TlsStream wire;
    readonly SslStream tls;
    readonly PeerCheck check;
    bool working;
    bool closed;
    Task writing = Task.CompletedTask;

    /// <summary>Where the user wants to have the next bytes.</summary>
    Memory<byte> target;
    Task reading = Task.CompletedTask;

    /// <summary>What the last read has brought, until the user hears of it.</summary>
    (int Size, ErrorCode Error)? arrived;

    public TlsChannel(_IOContext loop, Socket socket, IChannelUser user, PeerCheck check)
    {
        (this.loop, this.user, this.check) = (loop, user, check);
        wire = new(wire => new(loop, socket, wire));
        tls = new(wire, leaveInnerStreamOpen: true);
    }

    /// <summary>Agrees with the peer and says how that went, unless the channel is closed before.</summary>
    /// <param name="authenticate">Starts the client's or the server's side.</param>
    public void Handshake(Func<SslStream, Task> authenticate, Action<ErrorCode> done) => _ = RunHandshake(authenticate, done);

    public void Receive(Memory<byte> target)
    {
        this.target = target;
        reading = Read();
    }

    async Task RunHandshake(Func<SslStream, Task> authenticate, Action<ErrorCode> done)
    {
        loop.BeginWork();
        working = true;
        ErrorCode error = default;
        try
        {
            await authenticate(tls).ConfigureAwait(false);
        }
        catch (Exception e)
        {
            error = Explain(e, "handshake");
        }
        Deliver(() =>
        {
            EndWork();
            check.SetCallback(null);
            try
            {
                done(error);
            }
            finally
            {
                check.Fault?.Throw();
            }
        });
    }

    /// <summary>The same on the spot.</summary>
    public ErrorCode HandshakeNow(Action<SslStream> authenticate)
    {
        try
        {
            authenticate(tls);
            return default;
        }
        catch (Exception e)
        {
            check.Fault?.Throw();
            return Explain(e, "handshake");
        }
    }

    /// <summary>
    /// The codes are few, so the log says what was wrong in truth. Servers hear from anybody, so they are quiet about it; a fault of one's own
    /// is loud.
    /// </summary>
    ErrorCode Explain(Exception fault, string what)
    {
        ErrorCode error = ErrorOf(fault);
        string reason = fault.GetBaseException().Message;
        Log.Write(
            fault is UnusableKeyException ? Level.Err
                : tls.IsServer || wire.End.Failed ? Level.Debug
                : Level.Warn,
            $"{Log.Id(user)} {what} failed, ec:{error}, msg:{Log.Quote(Encoding.UTF8.GetBytes(reason), 200)}"
        );
        return error;
    }

    async Task Read()
    {
        int size = 0;
        ErrorCode error = default;
        try
        {
            size = await tls.ReadAsync(target).ConfigureAwait(false);
        }
        catch (Exception e)
        {
            error = Explain(e, "recv");
        }
        if (size == 0 && !error.Failed)
            error = EndOfData;
        arrived = (size, error);
        Deliver(() =>
        {
            // A blocking call may have taken it.
            if (arrived is not var (size, error))
                return;
            arrived = null;
            user.OnReceived(error, size);
        });
    }

    /// <summary>Everything has to be enciphered first.</summary>
    public int TrySend(ReadOnlySpan<byte> data, out ErrorCode error)
    {
        error = default;
        return 0;
    }

    public bool Send(Outgoing data, out ErrorCode error)
    {
        error = default;
        if (data.Done)
            return true;
        writing = Write(data);
        return false;
    }

    public bool FinishSend(out ErrorCode error)
    {
        error = default;
        while (!writing.IsCompleted && wire.Continue()) { }
        return false;
    }

    public int ReceiveNow(Span<byte> target, out ErrorCode error)
    {
        // TLS reads once at a time, and the loop has always begun to.
        while (!reading.IsCompleted && wire.Continue()) { }
        if (arrived is not null)
            return TakeArrived(target, out error);
        try
        {
            int size = tls.Read(target);
            error = size == 0 ? EndOfData : default;
            return size;
        }
        catch (Exception e)
        {
            error = Explain(e, "recv");
            return 0;
        }
    }

    /// <summary>Takes what the loop has read for the user. The rest stays for him, or else he gets what comes next.</summary>
    int TakeArrived(Span<byte> to, out ErrorCode error)
    {
        (int size, error) = arrived!.Value;
        int taken = Math.Min(size, to.Length);
        target.Span[..taken].CopyTo(to);
        target.Span[taken..size].CopyTo(target.Span);
        arrived = taken < size ? (size - taken, error) : null;
        if (arrived is null && !error.Failed)
            reading = Read();
        return taken;
    }

    public void SendNow(Outgoing data, out ErrorCode error)
    {
        error = default;
        try
        {
            while (!data.Done)
            {
                var piece = data.Next;
                tls.Write(piece.Span);
                data.Advance(piece.Length);
            }
        }
        catch (Exception e)
        {
            error = Explain(e, "send");
        }
    }

    public void Close()
    {
        if (closed)
            return;
        closed = true;
        if (working)
            EndWork();
        else if (tls.IsAuthenticated && !wire.End.Failed)
            _ = SayGoodbye();
        wire.Socket.Close();
        tls.Dispose();
    }

    void IDisposable.Dispose() => Close();

    async Task Write(Outgoing data)
    {
        working = true;
        loop.BeginWork();
        ErrorCode error = default;
        try
        {
            while (!data.Done)
            {
                var piece = data.Next;
                piece = piece[..Math.Min(piece.Length, LargestWrite)];
                await tls.WriteAsync(piece).ConfigureAwait(false);
                data.Advance(piece.Length);
            }
        }
        catch (Exception e)
        {
            error = Explain(e, "send");
        }
        Deliver(() =>
        {
            EndWork();
            user.OnSent(error);
        });
    }

    void EndWork()
    {
        working = false;
        loop.EndWork();
    }

    /// <summary>Tells the peer that nothing was cut off, as far as that can leave at once.</summary>
    async Task SayGoodbye()
    {
        try
        {
            await tls.ShutdownAsync().ConfigureAwait(false);
        }
        catch (Exception e) when (e is IOException or InvalidOperationException or ObjectDisposedException)
        {
            // The peer will find out by the end of the connection.
        }
    }

    /// <summary>A peer ends TLS before it ends the connection; otherwise somebody may have cut it.</summary>
    ErrorCode EndOfData =>
        !wire.End.Failed ? ErrorCode.EndOfFile
        : wire.End.Is(ErrorCode.EndOfFile) ? ErrorCode.StreamTruncated
        : wire.End;

    ErrorCode ErrorOf(Exception fault) =>
        fault is UnusableKeyException ? new(NetworkErrors.NoCertificate, ErrorCategory.Ssl)
        : check.HasRefused ? new(NetworkErrors.CertificateVerifyFailed, ErrorCategory.Ssl)
        : wire.End.Failed ? EndOfData
        : new(fault is IOException ? NetworkErrors.WrongVersion : NetworkErrors.HandshakeFailure, ErrorCategory.Ssl);

    /// <summary>The call runs by itself in the loop, where a script's exception can leave, unless the channel is closed before.</summary>
    void Deliver(Action call)
    {
        if (!closed)
            loop.Post(() =>
            {
                if (!closed)
                    call();
            });
    }
}
