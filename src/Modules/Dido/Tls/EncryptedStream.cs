using System.Threading.Tasks.Sources;

namespace Modules.Dido;

/// <summary>
/// The stream of encrypted bytes that .NET's TLS implementation reads and writes. Its operations complete when the event loop
/// reports that the socket is ready. The code that awaits them continues immediately, on the loop's thread.
/// </summary>
sealed class EncryptedStream : System.IO.Stream, IChannelUser
{
    readonly PendingOperation pendingRead = new();
    readonly PendingOperation pendingWrite = new();
    readonly SocketChannel socket;

    public EncryptedStream(Func<IChannelUser, SocketChannel> createChannel) => socket = createChannel(this);

    public SocketChannel Socket => socket;

    /// <summary>Gets the error that ended the connection. This includes its normal end by the peer.</summary>
    public ErrorCode EndError { get; private set; }

    /// <summary>Waits until a pending operation is complete. Returns false if none is pending.</summary>
    public bool CompletePending()
    {
        if (!socket.CompleteSend(out ErrorCode error))
            return socket.CompleteReceive();
        ((IChannelUser)this).OnSent(error);
        return true;
    }

    public override bool CanRead => true;

    public override bool CanWrite => true;

    public override bool CanSeek => false;

    public override ValueTask<int> ReadAsync(Memory<byte> buffer, CancellationToken cancellation = default)
    {
        // TLS passes an empty buffer to find out whether data is available.
        if (EndError.Failed || buffer.IsEmpty)
            return new(0);
        socket.Receive(buffer);
        return new(pendingRead, pendingRead.Start());
    }

    public override ValueTask WriteAsync(ReadOnlyMemory<byte> buffer, CancellationToken cancellation = default)
    {
        int sentBytes = socket.TrySend(buffer.Span, out ErrorCode error);
        if (error.Failed)
            return FailWrite(error);
        if (sentBytes == buffer.Length)
            return default;
        if (socket.Send(new(Slice.Copy(buffer.Span[sentBytes..])), out error))
            return error.Failed ? FailWrite(error) : default;
        return new(pendingWrite, pendingWrite.Start());
    }

    public override int Read(Span<byte> buffer)
    {
        if (EndError.Failed || buffer.IsEmpty)
            return 0;
        int size = socket.ReceiveBlocking(buffer, out ErrorCode error);
        EndError = error;
        return size;
    }

    public override void Write(ReadOnlySpan<byte> buffer)
    {
        socket.SendBlocking(new(Slice.Copy(buffer)), out ErrorCode error);
        if (error.Failed)
            throw new IOException(error.ToString());
    }

    public override int Read(byte[] buffer, int offset, int count) => Read(buffer.AsSpan(offset, count));

    public override void Write(byte[] buffer, int offset, int count) => Write(buffer.AsSpan(offset, count));

    public override void Flush() { }

    public override Task FlushAsync(CancellationToken cancellation) => Task.CompletedTask;

    void IChannelUser.OnReceived(ErrorCode error, int size)
    {
        EndError = error;
        pendingRead.Complete(size);
    }

    void IChannelUser.OnSent(ErrorCode error)
    {
        if (error.Failed)
            EndError = error;
        pendingWrite.Complete(0);
    }

    ValueTask FailWrite(ErrorCode error)
    {
        EndError = error;
        return ValueTask.FromException(new IOException(error.ToString()));
    }

    public override long Length => throw new NotSupportedException();

    public override long Position
    {
        get => throw new NotSupportedException();
        set => throw new NotSupportedException();
    }

    public override long Seek(long offset, SeekOrigin origin) => throw new NotSupportedException();

    public override void SetLength(long value) => throw new NotSupportedException();

    /// <summary>An operation that can be awaited. The object is reused, but only for one operation at a time.</summary>
    sealed class PendingOperation : IValueTaskSource<int>, IValueTaskSource
    {
        ManualResetValueTaskSourceCore<int> core;

        public short Start()
        {
            core.Reset();
            return core.Version;
        }

        public void Complete(int result)
        {
            // The synchronization context of the main thread would postpone the continuation.
            var context = SynchronizationContext.Current;
            SynchronizationContext.SetSynchronizationContext(null);
            try
            {
                core.SetResult(result);
            }
            finally
            {
                SynchronizationContext.SetSynchronizationContext(context);
            }
        }

        public int GetResult(short token) => core.GetResult(token);

        void IValueTaskSource.GetResult(short token) => core.GetResult(token);

        public ValueTaskSourceStatus GetStatus(short token) => core.GetStatus(token);

        public void OnCompleted(Action<object?> next, object? state, short token, ValueTaskSourceOnCompletedFlags flags) =>
            core.OnCompleted(next, state, token, flags & ~ValueTaskSourceOnCompletedFlags.UseSchedulingContext);
    }
}
