using System.Threading.Tasks.Sources;

namespace Modules.Dido;

/// <summary>
/// The stream of encrypted bytes that .NET's TLS implementation reads and writes. Its operations complete when the event loop
/// reports that the socket is ready. The code that awaits them continues immediately, on the loop's thread.
/// </summary>
sealed class TlsStream : System.IO.Stream, IChannelUser
{
    readonly Pending reading = new();
    readonly Pending writing = new();
    readonly SocketChannel socket;

    public TlsStream(Func<IChannelUser, SocketChannel> open) => socket = open(this);

    public SocketChannel Socket => socket;

    /// <summary>Gets the error that ended the connection. This includes its normal end by the peer.</summary>
    public ErrorCode End { get; private set; }

    /// <summary>Waits until a pending operation is complete. Returns false if none is pending.</summary>
    public bool Continue()
    {
        if (!socket.FinishSend(out ErrorCode error))
            return socket.FinishReceive();
        ((IChannelUser)this).OnSent(error);
        return true;
    }

    public override bool CanRead => true;

    public override bool CanWrite => true;

    public override bool CanSeek => false;

    public override ValueTask<int> ReadAsync(Memory<byte> buffer, CancellationToken cancellation = default)
    {
        // TLS passes an empty buffer to find out whether data is available.
        if (End.Failed || buffer.IsEmpty)
            return new(0);
        socket.Receive(buffer);
        return new(reading, reading.Begin());
    }

    public override ValueTask WriteAsync(ReadOnlyMemory<byte> buffer, CancellationToken cancellation = default)
    {
        int sent = socket.TrySend(buffer.Span, out ErrorCode error);
        if (error.Failed)
            return Broken(error);
        if (sent == buffer.Length)
            return default;
        if (socket.Send(new(Slice.Copy(buffer.Span[sent..])), out error))
            return error.Failed ? Broken(error) : default;
        return new(writing, writing.Begin());
    }

    public override int Read(Span<byte> buffer)
    {
        if (End.Failed || buffer.IsEmpty)
            return 0;
        int size = socket.ReceiveNow(buffer, out ErrorCode error);
        End = error;
        return size;
    }

    public override void Write(ReadOnlySpan<byte> buffer)
    {
        socket.SendNow(new(Slice.Copy(buffer)), out ErrorCode error);
        if (error.Failed)
            throw new IOException(error.ToString());
    }

    public override int Read(byte[] buffer, int offset, int count) => Read(buffer.AsSpan(offset, count));

    public override void Write(byte[] buffer, int offset, int count) => Write(buffer.AsSpan(offset, count));

    public override void Flush() { }

    public override Task FlushAsync(CancellationToken cancellation) => Task.CompletedTask;

    void IChannelUser.OnReceived(ErrorCode error, int size)
    {
        End = error;
        reading.Finish(size);
    }

    void IChannelUser.OnSent(ErrorCode error)
    {
        if (error.Failed)
            End = error;
        writing.Finish(0);
    }

    ValueTask Broken(ErrorCode error)
    {
        End = error;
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
    sealed class Pending : IValueTaskSource<int>, IValueTaskSource
    {
        ManualResetValueTaskSourceCore<int> core;

        public short Begin()
        {
            core.Reset();
            return core.Version;
        }

        public void Finish(int result)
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
