using Interpreter.Binding;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

public abstract partial class Conn
{
    Action<ErrorCode, Slice>? receiveHandler;
    byte[] buffer = [];
    int filled;

    /// <summary>Whether the pending read continues until the buffer is full.</summary>
    bool untilFull;
    bool receiving;

    /// <summary>
    /// Gets or sets whether the connection stays open for writing after the peer has stopped sending. The owner must then close
    /// the connection. Peers may stop sending as soon as they have sent a request.
    /// </summary>
    internal bool OutlastsReading { get; set; }

    /// <summary>
    /// Gets or sets whether the next read starts only when the owner calls <see cref="ReadOn"/>. Until then the received bytes
    /// remain valid.
    /// </summary>
    internal bool WaitsWithReading { get; set; }

    /// <summary>Gets or sets the maximum number of bytes per read if <see cref="Watermark"/> is 0.</summary>
    [Py]
    public int BufferSize
    {
        get;
        set => field = value > 0 ? value : throw new ArgumentOutOfRangeException(nameof(value), "buffer_size must be positive.");
    } = 1024;

    /// <summary>
    /// Gets or sets the chunk size. If it is greater than 0, the handler receives chunks of exactly this many bytes.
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
    [Py(Doc = "Sets what is called with the bytes that arrive.")]
    public void SetRecvHandler(Action<ErrorCode, Slice>? handler)
    {
        Callbacks.Release(receiveHandler);
        receiveHandler = handler;
        // Handlers usually refer to their connection. Keeping the handler therefore keeps the connection alive as long as data
        // can arrive.
        if (status is ConnStatus.Connecting or ConnStatus.Established)
            loop.Keep(handler);
        // After a blocking connect, the loop reads only if there is a handler.
        if (open && !receiving && handler is not null)
            Receive();
    }

    internal void ReadOn()
    {
        if (open)
            Receive();
    }

    void Receive()
    {
        untilFull = Watermark > 0;
        int wanted = untilFull ? Watermark : BufferSize;
        if (buffer.Length != wanted)
            buffer = new byte[wanted];
        if (!receiving)
            loop.BeginWork();
        receiving = true;
        filled = 0;
        channel!.Receive(buffer);
    }

    void IChannelUser.OnReceived(ErrorCode error, int size)
    {
        filled += size;
        if (!error.Failed && untilFull && filled < buffer.Length)
        {
            channel!.Receive(buffer.AsMemory(filled));
            return;
        }
        Log.Write(Level.Trace, $"{Log.Id(this)} on_recv, ec:{error}, size:{filled}");
        if (receiveHandler is null)
            Log.Write(Level.Warn, $"{Log.Id(this)} recv_handler_ is not set.");
        var data = new Slice(buffer, 0, filled);
        if (error.Failed)
        {
            Log.Write(Level.Debug, $"{Log.Id(this)} recv error, ec:{error}, size:{filled}");
            var last = receiveHandler;
            receiveHandler = null;
            if (OutlastsReading && (error.Is(ErrorCode.EndOfFile) || error.Is(ErrorCode.StreamTruncated)))
                EndReceiving();
            else
                Close();
            last.Finish(error, data);
            return;
        }
        try
        {
            receiveHandler?.Invoke(error, data);
        }
        finally
        {
            if (!WaitsWithReading)
                ReadOn();
        }
    }

    void EndReceiving()
    {
        Callbacks.Release(receiveHandler);
        receiveHandler = null;
        if (receiving)
            loop.EndWork();
        receiving = false;
    }
}
