using System.Net.Security;
using System.Net.Sockets;
using System.Text;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

/// <summary>
/// A channel that encrypts its data with TLS. .NET's implementation is asynchronous. Here each of its steps runs when the event
/// loop has transferred the bytes of the socket, and the results are delivered through the loop's queue.
/// </summary>
sealed class TlsChannel : IChannel, IDisposable
{
    /// <summary>
    /// The maximum number of bytes that are passed to TLS at once, so that the number of sent bytes is known during a long write.
    /// </summary>
    const int LargestWrite = 64 * 1024;

    readonly _IOContext loop;
    readonly IChannelUser user;
    readonly TlsStream wire;
    readonly SslStream tls;
    readonly PeerCheck check;
    bool working;
    bool closed;
    Task writing = Task.CompletedTask;

    /// <summary>The user's buffer for the next received bytes.</summary>
    Memory<byte> target;
    Task reading = Task.CompletedTask;

    /// <summary>The result of the last read, until the user is notified.</summary>
    (int Size, ErrorCode Error)? arrived;

    public TlsChannel(_IOContext loop, Socket socket, IChannelUser user, PeerCheck check)
    {
        (this.loop, this.user, this.check) = (loop, user, check);
        wire = new(wire => new(loop, socket, wire));
        tls = new(wire, leaveInnerStreamOpen: true);
    }

    /// <summary>Performs the handshake and reports the result, unless the channel is closed before.</summary>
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

    /// <summary>Performs the handshake and waits for the result.</summary>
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
    /// Returns the error code for an exception and logs the actual cause, because there are only few codes. Servers log the
    /// errors of their peers only for debugging, because anyone can connect. A problem with the local certificate or key is
    /// logged as an error.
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
            // A blocking call may already have returned the data.
            if (arrived is not var (size, error))
                return;
            arrived = null;
            user.OnReceived(error, size);
        });
    }

    /// <summary>Sends nothing, because TLS must encrypt all data first.</summary>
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
        // TLS allows only one read at a time, and the loop has always started one.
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

    /// <summary>
    /// Returns bytes that the loop has already read. The remaining bytes stay in the user's buffer. If none remain, the next read
    /// starts.
    /// </summary>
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

    /// <summary>Tells the peer that the data is complete, if this message can be sent immediately.</summary>
    async Task SayGoodbye()
    {
        try
        {
            await tls.ShutdownAsync().ConfigureAwait(false);
        }
        catch (Exception e) when (e is IOException or InvalidOperationException or ObjectDisposedException)
        {
            // The peer will notice the end of the connection.
        }
    }

    /// <summary>
    /// Gets the error for the end of the received data. Peers end TLS before they close the connection; otherwise data may be
    /// missing.
    /// </summary>
    ErrorCode EndOfData =>
        !wire.End.Failed ? ErrorCode.EndOfFile
        : wire.End.Is(ErrorCode.EndOfFile) ? ErrorCode.StreamTruncated
        : wire.End;

    ErrorCode ErrorOf(Exception fault) =>
        fault is UnusableKeyException ? new(NetworkErrors.NoCertificate, ErrorCategory.Ssl)
        : check.HasRefused ? new(NetworkErrors.CertificateVerifyFailed, ErrorCategory.Ssl)
        : wire.End.Failed ? EndOfData
        : new(fault is IOException ? NetworkErrors.WrongVersion : NetworkErrors.HandshakeFailure, ErrorCategory.Ssl);

    /// <summary>
    /// Runs a call in the event loop, which can pass on the exceptions of scripts. The call is dropped if the channel is closed
    /// before.
    /// </summary>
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
