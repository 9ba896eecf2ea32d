using System.Threading.Tasks.Sources;

namespace Modules.Dido;

/// <summary>
/// The enciphered bytes of a connection, as the stream under .NET's TLS. Its operations end when the event loop says that the
/// socket is ready; what waits for them goes on right there, on the loop's thread.
/// </summary>
sealed class TlsStream : System.IO.Stream, IChannelUser
{
    readonly Pending reading = new();
    readonly Pending writing = new();
    readonly SocketChannel socket;

    public TlsStream(Func<IChannelUser, SocketChannel> open) => socket = open(this);

    public SocketChannel Socket => socket;

    /// <summary>The peer has ended the connection, or it has failed.</summary>
    public ErrorCode End { get; private set; }

    /// <summary>Brings to an end what is pending, waiting where it must. False when nothing is.</summary>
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
        // TLS asks with an empty buffer whether something is there.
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

    /// <summary>One operation at a time that somebody waits for.</summary>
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
            // A context of the main thread would send the continuation away from here.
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
