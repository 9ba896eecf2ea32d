using Interpreter.Binding;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

public abstract partial class Conn
{
    Action<ErrorCode, Slice>? receiveHandler;
    byte[] buffer = [];
    int receivedBytes;

    /// <summary>Whether the pending read continues until the buffer is full.</summary>
    bool fillsBuffer;
    bool isReceiving;

    /// <summary>
    /// Gets or sets whether the connection stays open for writing after the peer has stopped sending. The owner must then close
    /// the connection. Peers may stop sending as soon as they have sent a request.
    /// </summary>
    internal bool AllowsHalfOpen { get; set; }

    /// <summary>
    /// Gets or sets whether the next read starts only when the owner calls <see cref="ResumeReading"/>. Until then the received
    /// bytes remain valid.
    /// </summary>
    internal bool PausesAfterRead { get; set; }

    /// <summary>Gets or sets the maximum number of bytes per read if <see cref="Watermark"/> is 0.</summary>
    [Py]
    public int BufferSize
    {
        get;
        set => field = value > 0 ? value : throw new ArgumentOutOfRangeException(nameof(value), "buffer_size must be positive.");
    } = 1024;

    /// <summary>
    /// Gets or sets the chunk size. If it is greater than 0, the handler receives chunks of exactly this many bytes; only the
    /// chunk that arrives with an error can be smaller.
    /// </summary>
    [Py]
    public int Watermark
    {
        get;
        set =>
            field = value >= 0 ? value : throw new ArgumentOutOfRangeException(nameof(value), "watermark must not be negative.");
    }

    /// <summary>
    /// Sets the handler for received bytes and for the error that ends the connection. The bytes are valid only during the call:
    /// the next read overwrites them.
    /// </summary>
    [Py(Doc = "Sets the function that is called with the received bytes.")]
    public void SetRecvHandler(Action<ErrorCode, Slice>? handler)
    {
        Callbacks.Release(receiveHandler);
        receiveHandler = handler;
        // Handlers usually refer to their connection. Keeping the handler therefore keeps the connection alive as long as data
        // can arrive.
        if (status is ConnStatus.Connecting or ConnStatus.Established)
            loop.KeepAlive(handler);
        // After a blocking connect, the loop reads only if there is a handler.
        if (isOpen && !isReceiving && handler is not null)
            Receive();
    }

    internal void ResumeReading()
    {
        if (isOpen)
            Receive();
    }

    void Receive()
    {
        fillsBuffer = Watermark > 0;
        int size = fillsBuffer ? Watermark : BufferSize;
        if (buffer.Length != size)
            buffer = new byte[size];
        if (!isReceiving)
            loop.BeginWork();
        isReceiving = true;
        receivedBytes = 0;
        channel!.Receive(buffer);
    }

    void IChannelUser.OnReceived(ErrorCode error, int size)
    {
        receivedBytes += size;
        if (!error.Failed && fillsBuffer && receivedBytes < buffer.Length)
        {
            channel!.Receive(buffer.AsMemory(receivedBytes));
            return;
        }
        Log.Write(Level.Trace, $"{Log.GetId(this)} on_recv, ec:{error}, size:{receivedBytes}");
        if (receiveHandler is null)
            Log.Write(Level.Warn, $"{Log.GetId(this)} recv_handler_ is not set.");
        var data = new Slice(buffer, 0, receivedBytes);
        if (error.Failed)
        {
            Log.Write(Level.Debug, $"{Log.GetId(this)} recv error, ec:{error}, size:{receivedBytes}");
            var handler = receiveHandler;
            receiveHandler = null;
            if (AllowsHalfOpen && (error.Is(ErrorCode.EndOfFile) || error.Is(ErrorCode.StreamTruncated)))
                EndReceiving();
            else
                Close();
            handler.InvokeAndRelease(error, data);
            return;
        }
        try
        {
            receiveHandler?.Invoke(error, data);
        }
        finally
        {
            if (!PausesAfterRead)
                ResumeReading();
        }
    }

    void EndReceiving()
    {
        Callbacks.Release(receiveHandler);
        receiveHandler = null;
        if (isReceiving)
            loop.EndWork();
        isReceiving = false;
    }
}
