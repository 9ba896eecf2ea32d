namespace Modules.Dido;

/// <summary>
/// What carries the bytes of a connection: a socket, or TLS over one. At most one read and one write are pending; closing
/// drops both without a word.
/// </summary>
interface IChannel
{
    /// <summary>Reads once, into this memory.</summary>
    void Receive(Memory<byte> target);

    /// <summary>Writes what can leave at once, and says how much that was.</summary>
    int TrySend(ReadOnlySpan<byte> data, out ErrorCode error);

    /// <summary>Writes everything. True when that ended at once, well or badly; otherwise the user hears of it later.</summary>
    bool Send(Outgoing data, out ErrorCode error);

    /// <summary>Reads once, waiting for the first byte.</summary>
    int ReceiveNow(Span<byte> target, out ErrorCode error);

    /// <summary>
    /// Writes the rest of what <see cref="Send"/> has begun, waiting where it must. False when the user hears of its end as he would have
    /// anyway; otherwise whoever calls has to tell.
    /// </summary>
    bool FinishSend(out ErrorCode error);

    /// <summary>Writes everything, waiting where it must. Nothing else may be under way.</summary>
    void SendNow(Outgoing data, out ErrorCode error);

    void Close();
}

/// <summary>Whoever a channel serves. The event loop calls it, never a call of the channel.</summary>
interface IChannelUser
{
    /// <summary>A read has ended. An error may come with bytes received before it.</summary>
    void OnReceived(ErrorCode error, int size);

    /// <summary>A write that did not end at once has ended.</summary>
    void OnSent(ErrorCode error);
}
