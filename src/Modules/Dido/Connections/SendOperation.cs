namespace Modules.Dido;

/// <summary>
/// A send call: the data that could not be sent immediately, the number of bytes that were sent immediately, and the callback for
/// the result.
/// </summary>
readonly record struct SendOperation(SendBuffer? Data, long SentImmediately, Action<ErrorCode, long>? Callback)
{
    public long Sent => SentImmediately + (Data?.Sent ?? 0);
}

/// <summary>
/// Reports the end of a write that the channel does not report, for example because the write ended immediately. The event loop
/// runs this task, because a send call must not call its callback itself.
/// </summary>
sealed class SentNotification(Conn conn) : LoopTask
{
    public ErrorCode Error { get; set; }

    internal override bool Run() => conn.OnSentNotification(Error);
}
