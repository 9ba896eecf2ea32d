/*
 * Defines the delegate types through which account operations answer the game, and the enums that
 * go with them. Nearly all delegates start with a Result, which tells the receiver whether the
 * values after it are meaningful. Some enums are converted to or from SDK values by a plain cast,
 * so their member order matters.
 */
namespace QSDK;

public delegate void AccountLoginEventHandler(Result result, AccountInfo? info);

public delegate void AccountLogoutEventHandler(Result result);

public delegate void AccountRealNameAuthEventHandler(Result result);

public delegate void AccountPanelClosedDelegate();

public delegate void AccountResetGuestDelegate(Result result, bool needLogout);

public delegate void AccountFetchHistoryUsersDelegate(Result result, List<AccountInfo> accountInfos);

public delegate void AccountLoginRecordForCloudGame(Result? result, AccountInfoForCloudGame accountInfoForCloudGame);

public delegate void AccountBindAccountDelegate(
    Result result,
    AccountInfo info,
    AccountType accountType,
    BindOrUnbindOperation operation
);

public delegate void AccountBindWithoutUIAccountDelegate(Result result, AccountInfo info);

/// <summary>
/// Has the same parameters as the binding delegate but is a distinct type, so ProcessUnbindResult
/// converts it through Invoke before sharing the binding code.
/// </summary>
public delegate void AccountUnbindWithoutUIAccountDelegate(Result result, AccountInfo info);

public delegate void AccountFetchSuccessionCodeDelegate(Result result, string? successionID, string? successionCode);

public delegate void CreateAccountCodeDelegate(Result result, string? accountCode, string? accountPassword);

public delegate void QueryAccountCodeDelegate(Result result, string? accountCode, string? accountPassword);

public delegate void ModifyAccountPasswordDelegate(Result result, string? accountCode, string? accountPassword);

public delegate void EmailSendCodeDelegate(Result result);

public delegate void EmailSetPasswordDelegate(Result result);

public delegate void SendSMSCodeDelegate(Result result);

public delegate void ModifyCookieUseStatusDelegate(Result result);

public delegate void FetchInfoForInferUserAgeDelegate(
    Result result,
    long currentTimestamp,
    AgeGateWindowType windowType,
    int limitAge,
    bool isInCoolingPeriod
);

public delegate void AccountShowAgeGatePanelDelegate(Result result, bool hasPassedAgeGate);

public delegate void QueryOpenIDDelegate(Result result, string? openID);

public delegate void QueryIsCookieUsedDelegate(Result result, bool isUsed);

/// <summary>
/// Do not cast the SDK's bindStatus to this enum: Bind is 0 here, but BindThirdPartyWithUI reads a
/// bindStatus of 0 as Unbind.
/// </summary>
public enum BindOrUnbindOperation
{
    Bind,
    Unbind,
}

/// <summary>Specifies how the game must ask for the player's age, or that this is not necessary.</summary>
public enum AgeGateWindowType
{
    /// <summary>
    /// FetchInfoForInferUserAge casts the age gate's window value to this enum without a check, so
    /// the order must match that source.
    /// </summary>
    Undefined,
    Date,
    Age,
    BirthYear,
    CheckedPassAgeGate,
    NotCheckedPassAgeGate,
}

/// <summary>
/// Converted to QMEmailOptType by number, so keep both enums in the same order.
/// </summary>
public enum EmailOptType
{
    None,
    REGISTER,
    FORGET_PASSWORD,
}
