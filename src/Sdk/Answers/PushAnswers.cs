namespace QMSDK;

public sealed class LocalPushResult : CallbackResult
{
    public string? identifier;
}
