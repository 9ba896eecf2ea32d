namespace QMSDK;

/// <summary>An id and a code with which a player takes an account over on another device.</summary>
public class SuccessionResult : CallbackResult
{
    public string? successionId;
    public string? successionCode;
}

public sealed class CreateSuccessionResult : SuccessionResult;

public sealed class QuerySuccessionResult : SuccessionResult;

public sealed class ChangeSuccessionResult : SuccessionResult;

public sealed class AccountCodeResult : CallbackResult
{
    public string? accountCode;

    /// <summary>Empty: nobody keeps a password that could be told.</summary>
    public string? accountPassword;
}
