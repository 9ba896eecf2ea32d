using Interpreter.Binding;
using Level = Ambrix.XLog.Level;

namespace Modules.Dido;

public abstract partial class Conn
{
    Action<ErrorCode, Slice>? receiveHandler;
    byte[] buffer = [];
    int filled;

    /// <summary>The pending read ends only with a full buffer.</summary>
    bool untilFull;
    bool receiving;

    /// <summary>
    /// The end of what the peer sends ends reading only: the connection still writes, and its owner closes it. Peers may end
    /// their side as soon as they have asked.
    /// </summary>
    internal bool OutlastsReading { get; set; }

    /// <summary>Reads again only when its owner calls <see cref="ReadOn"/>. Until then what it has delivered stays as it is.</summary>
    internal bool WaitsWithReading { get; set; }

    /// <summary>The most bytes that one read delivers, when <see cref="Watermark"/> is 0.</summary>
    [Py]
    public int BufferSize
    {
        get;
        set => field = value > 0 ? value : throw new ArgumentOutOfRangeException(nameof(value), "buffer_size must be positive.");
    } = 1024;

    /// <summary>Above 0, the handler gets chunks of exactly this many bytes.</summary>
    [Py]
    public int Watermark
    {
        get;
        set =>
            field = value >= 0 ? value : throw new ArgumentOutOfRangeException(nameof(value), "watermark must not be negative.");
    }

    /// <summary>
    /// Takes what arrives, and the error that ends the connection. The bytes may be read only during the call: the next read
    /// goes to the same memory.
    /// </summary>
    [Py(Doc = "Sets what is called with the bytes that arrive.")]
    public void SetRecvHandler(Action<ErrorCode, Slice>? handler)
    {
        Callbacks.Release(receiveHandler);
        receiveHandler = handler;
        // Handlers mostly refer to their connection, which lives by that as long as something can arrive.
        if (status is ConnStatus.Connecting or ConnStatus.Established)
            loop.Keep(handler);
        // After a blocking connect the loop reads only for a handler.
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
