namespace Modules.Dido;

/// <summary>
/// Transmits the bytes of a connection over a socket or over TLS. At most one read and one write can be pending. Closing the
/// channel cancels both without notifying the <see cref="IChannelUser"/>.
/// </summary>
interface IChannel
{
    /// <summary>
    /// Starts a read into <paramref name="target"/>. The <see cref="IChannelUser"/> is notified when bytes have arrived.
    /// </summary>
    void Receive(Memory<byte> target);

    /// <summary>Writes as much as possible without waiting and returns the number of bytes written.</summary>
    int TrySend(ReadOnlySpan<byte> data, out ErrorCode error);

    /// <summary>
    /// Writes all data. Returns true if the write has succeeded or failed immediately. Otherwise the <see cref="IChannelUser"/>
    /// is notified when the write ends.
    /// </summary>
    bool Send(SendBuffer data, out ErrorCode error);

    /// <summary>Waits for data, reads once and returns the number of bytes read.</summary>
    int ReceiveBlocking(Span<byte> target, out ErrorCode error);

    /// <summary>
    /// Waits until a write that <see cref="Send"/> has started is complete. Returns true if the caller must handle the result.
    /// Returns false if no write was pending or if the <see cref="IChannelUser"/> is notified as usual.
    /// </summary>
    bool CompleteSend(out ErrorCode error);

    /// <summary>Writes all data and waits for it if necessary. No other write may be pending.</summary>
    void SendBlocking(SendBuffer data, out ErrorCode error);

    void Close();
}

/// <summary>
/// Receives the notifications of a channel. They are sent by the event loop, never during a call of an <see cref="IChannel"/>
/// method.
/// </summary>
interface IChannelUser
{
    /// <summary>Called when a read has ended. Even after an error, bytes may have been received.</summary>
    void OnReceived(ErrorCode error, int size);

    /// <summary>Called when a write that did not end immediately has ended.</summary>
    void OnSent(ErrorCode error);
}
