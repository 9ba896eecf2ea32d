namespace QMSDK;

/// <summary>The ID and code with which a player transfers an account to another device.</summary>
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

    /// <summary>Always empty: passwords are only stored as hashes.</summary>
    public string? accountPassword;
}
