namespace Modules.Dido;

/// <summary>One send call: its bytes, as far as they have not left at once, and who hears of the end.</summary>
readonly record struct SendOperation(Outgoing? Data, long SentAtOnce, Action<ErrorCode, long>? Callback)
{
    public long Sent => SentAtOnce + (Data?.Sent ?? 0);
}

/// <summary>Brings the end of a write that ended at once to the event loop, since a send call never calls back itself.</summary>
sealed class SentNotice(Conn conn) : LoopTask
{
    public ErrorCode Error { get; set; }

    internal override bool Run() => conn.OnNotice(Error);
}
