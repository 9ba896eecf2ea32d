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
    const int MaxWriteSize = 64 * 1024;

    readonly _IOContext loop;
    readonly IChannelUser user;
    readonly EncryptedStream encryptedStream;
    readonly SslStream sslStream;
    readonly PeerVerifier verifier;
    bool isWorking;
    bool isClosed;
    Task writeTask = Task.CompletedTask;

    /// <summary>The buffer of the <see cref="IChannelUser"/> for the next received bytes.</summary>
    Memory<byte> target;
    Task readTask = Task.CompletedTask;

    /// <summary>The result of the last read, until the <see cref="IChannelUser"/> is notified.</summary>
    (int Size, ErrorCode Error)? readResult;

    public TlsChannel(_IOContext loop, Socket socket, IChannelUser user, PeerVerifier verifier)
    {
        (this.loop, this.user, this.verifier) = (loop, user, verifier);
        encryptedStream = new(stream => new(loop, socket, stream));
        sslStream = new(encryptedStream, leaveInnerStreamOpen: true);
    }

    /// <summary>Performs the handshake and reports the result, unless the channel is closed before.</summary>
    /// <param name="authenticate">Starts the client's or the server's side of the handshake.</param>
    public void StartHandshake(Func<SslStream, Task> authenticate, Action<ErrorCode> callback) =>
        _ = RunHandshake(authenticate, callback);

    public void Receive(Memory<byte> target)
    {
        this.target = target;
        readTask = Read();
    }

    async Task RunHandshake(Func<SslStream, Task> authenticate, Action<ErrorCode> callback)
    {
        loop.BeginWork();
        isWorking = true;
        ErrorCode error = default;
        try
        {
            await authenticate(sslStream).ConfigureAwait(false);
        }
        catch (Exception e)
        {
            error = LogError(e, "handshake");
        }
        PostIfOpen(() =>
        {
            EndWork();
            verifier.SetCallback(null);
            try
            {
                callback(error);
            }
            finally
            {
                verifier.CallbackError?.Throw();
            }
        });
    }

    /// <summary>Performs the handshake and waits for the result.</summary>
    public ErrorCode HandshakeBlocking(Action<SslStream> authenticate)
    {
        try
        {
            authenticate(sslStream);
            return default;
        }
        catch (Exception e)
        {
            verifier.CallbackError?.Throw();
            return LogError(e, "handshake");
        }
    }

    /// <summary>
    /// Returns the error code for an exception and logs the actual cause, because there are only few codes. Lost connections
    /// are logged only for debugging, and so are the errors of a server's peers, because anyone can connect. A problem with the
    /// local certificate or key is logged as an error.
    /// </summary>
    ErrorCode LogError(Exception exception, string operation)
    {
        ErrorCode error = GetErrorCode(exception);
        string reason = exception.GetBaseException().Message;
        Log.Write(
            exception is UnusableKeyException ? Level.Err
                : sslStream.IsServer || encryptedStream.EndError.Failed ? Level.Debug
                : Level.Warn,
            $"{Log.GetId(user)} {operation} failed, ec:{error}, msg:{Log.Quote(Encoding.UTF8.GetBytes(reason), 200)}"
        );
        return error;
    }

    async Task Read()
    {
        int size = 0;
        ErrorCode error = default;
        try
        {
            size = await sslStream.ReadAsync(target).ConfigureAwait(false);
        }
        catch (Exception e)
        {
            error = LogError(e, "recv");
        }
        if (size == 0 && !error.Failed)
            error = EndOfDataError;
        readResult = (size, error);
        PostIfOpen(() =>
        {
            // A blocking call may already have returned the data.
            if (readResult is not var (size, error))
                return;
            readResult = null;
            user.OnReceived(error, size);
        });
    }

    /// <summary>Returns 0 without sending anything, because TLS must encrypt all data first.</summary>
    public int TrySend(ReadOnlySpan<byte> data, out ErrorCode error)
    {
        error = default;
        return 0;
    }

    public bool Send(SendBuffer data, out ErrorCode error)
    {
        error = default;
        if (data.IsComplete)
            return true;
        writeTask = Write(data);
        return false;
    }

    public bool CompleteSend(out ErrorCode error)
    {
        error = default;
        while (!writeTask.IsCompleted && encryptedStream.CompletePending()) { }
        return false;
    }

    public int ReceiveBlocking(Span<byte> target, out ErrorCode error)
    {
        // TLS allows only one read at a time, and the loop has always started one.
        while (!readTask.IsCompleted && encryptedStream.CompletePending()) { }
        if (readResult is not null)
            return TakeReadResult(target, out error);
        try
        {
            int size = sslStream.Read(target);
            error = size == 0 ? EndOfDataError : default;
            return size;
        }
        catch (Exception e)
        {
            error = LogError(e, "recv");
            return 0;
        }
    }

    /// <summary>
    /// Returns bytes that the loop has already read. The remaining bytes stay in <see cref="target"/>. If none remain, the next
    /// read starts.
    /// </summary>
    int TakeReadResult(Span<byte> destination, out ErrorCode error)
    {
        (int size, error) = readResult!.Value;
        int count = Math.Min(size, destination.Length);
        target.Span[..count].CopyTo(destination);
        target.Span[count..size].CopyTo(target.Span);
        readResult = count < size ? (size - count, error) : null;
        if (readResult is null && !error.Failed)
            readTask = Read();
        return count;
    }

    public void SendBlocking(SendBuffer data, out ErrorCode error)
    {
        error = default;
        try
        {
            while (!data.IsComplete)
            {
                var segment = data.NextSegment;
                sslStream.Write(segment.Span);
                data.Advance(segment.Length);
            }
        }
        catch (Exception e)
        {
            error = LogError(e, "send");
        }
    }

    public void Close()
    {
        if (isClosed)
            return;
        isClosed = true;
        if (isWorking)
            EndWork();
        else if (sslStream.IsAuthenticated && !encryptedStream.EndError.Failed)
            _ = SendCloseNotify();
        encryptedStream.Socket.Close();
        sslStream.Dispose();
    }

    void IDisposable.Dispose() => Close();

    async Task Write(SendBuffer data)
    {
        isWorking = true;
        loop.BeginWork();
        ErrorCode error = default;
        try
        {
            while (!data.IsComplete)
            {
                var segment = data.NextSegment;
                segment = segment[..Math.Min(segment.Length, MaxWriteSize)];
                await sslStream.WriteAsync(segment).ConfigureAwait(false);
                data.Advance(segment.Length);
            }
        }
        catch (Exception e)
        {
            error = LogError(e, "send");
        }
        PostIfOpen(() =>
        {
            EndWork();
            user.OnSent(error);
        });
    }

    void EndWork()
    {
        isWorking = false;
        loop.EndWork();
    }

    /// <summary>Tells the peer that the data is complete, if this message can be sent immediately.</summary>
    async Task SendCloseNotify()
    {
        try
        {
            await sslStream.ShutdownAsync().ConfigureAwait(false);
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
    ErrorCode EndOfDataError =>
        !encryptedStream.EndError.Failed ? ErrorCode.EndOfFile
        : encryptedStream.EndError.Is(ErrorCode.EndOfFile) ? ErrorCode.StreamTruncated
        : encryptedStream.EndError;

    ErrorCode GetErrorCode(Exception exception) =>
        exception is UnusableKeyException ? new(NetworkErrors.NoCertificate, ErrorCategory.Ssl)
        : verifier.IsRejected ? new(NetworkErrors.CertificateVerifyFailed, ErrorCategory.Ssl)
        : encryptedStream.EndError.Failed ? EndOfDataError
        : new(exception is IOException ? NetworkErrors.WrongVersion : NetworkErrors.HandshakeFailure, ErrorCategory.Ssl);

    /// <summary>
    /// Runs a call in the event loop, which can pass on the exceptions of scripts. The call is dropped if the channel is closed
    /// before.
    /// </summary>
    void PostIfOpen(Action callback)
    {
        if (!isClosed)
            loop.Post(() =>
            {
                if (!isClosed)
                    callback();
            });
    }
}
