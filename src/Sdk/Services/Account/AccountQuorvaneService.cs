using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using UNBridgeLib;

namespace QSDK;

/// <summary>
/// The player's account. After every login, <see cref="LoginEvent"/> reports the result, and <see cref="GetLoginRecord"/> returns
/// the current user.
/// </summary>
[ScriptApi]
public sealed partial class AccountQuorvaneService : IAccountQuorvaneService
{
    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;
    AccountInfo accountInfo = new();

    public event AccountLoginEventHandler? LoginEvent;
    public event AccountLogoutEventHandler? LogoutEvent;

    /// <summary>Never raised, because real names are not verified on this platform.</summary>
    public event AccountRealNameAuthEventHandler? RealNameAuthEvent
    {
        add { }
        remove { }
    }

    /// <summary>Returns the data of the current user. Its fields are empty if no user is logged in.</summary>
    public AccountInfo GetLoginRecord() => accountInfo;

    public bool HasLogined =>
        !string.IsNullOrEmpty(accountInfo.OpenID)
        && !string.IsNullOrEmpty(accountInfo.UserID)
        && !string.IsNullOrEmpty(accountInfo.Token)
        && qsdk.SdkGetLoginState();

    public void LoginWithUI(AccountPanelClosedDelegate? accountPanelClosedDelegate = null)
    {
        GLog.LogInfo("LoginWithUI");
        qsdk.SdkLogin(ProcessLoginResult, CreateClosedHandler(accountPanelClosedDelegate));
    }

    public void SwitchLoginWithUI(AccountPanelClosedDelegate? accountPanelClosedCallback = null)
    {
        GLog.LogInfo("Switch with UI");
        qsdk.SdkSwitchLoginWithUI(ProcessLoginResult, CreateClosedHandler(accountPanelClosedCallback));
    }

    static Action<CallbackResult> CreateClosedHandler(AccountPanelClosedDelegate? callback) =>
        _ => InnerTools.SafeInvoke(() => callback?.Invoke());

    public void LoginWithoutUI(AccountType accountType)
    {
        GLog.LogInfo($"ThirdPartyAuthLogin: {accountType}");
        switch (accountType)
        {
            case AccountType.CloudGame:
                GLog.LogInfo("CloudGameLogin");
                qsdk.SdkCloudGameLogin(ProcessLoginResult);
                break;
            case AccountType.Guest:
                qsdk.SdkGuestLoginInterface(ProcessLoginResult);
                break;
            case AccountType.Auto:
                GLog.LogInfo("AutoLogin");
                qsdk.SdkAutoLoginInterface(ProcessLoginResult);
                break;
            default:
                GLog.LogInfo($"ThirdPartyAuthLogin: {accountType}");
                qsdk.SdkAuthLoginInterface(accountType.ToUserType(), ProcessLoginResult);
                break;
        }
    }

    public void SwitchLogin(string userID)
    {
        GLog.LogInfo("Switch Account Login, userID: " + userID);
        qsdk.SdkSwitchLoginInterface(userID, ProcessLoginResult);
    }

    public void LoginWithSuccessionCode(string successionID, string successionCode)
    {
        GLog.LogInfo("GenerateSuccessionCode\n successionID: " + successionID);
        qsdk.SdkSuccessionCodeLoginInterface(successionID, successionCode, ProcessLoginResult);
    }

    public void LoginWithAccountCode(string accountCode, string accountPassword)
    {
        GLog.LogInfo("LoginWithAccountCode");
        qsdk.SdkLoginWithAccountCode(accountCode, accountPassword, ProcessLoginResult);
    }

    public void LoginWithEmail(string email, string password)
    {
        GLog.LogInfo("LoginWithEmail");
        qsdk.SdkLoginWithEmail(email, password, ProcessLoginResult);
    }

    public void LoginWithPhone(string mobile, string code)
    {
        GLog.LogInfo("LoginWithPhone");
        qsdk.SdkLoginWithPhone(mobile, code, ProcessLoginResult);
    }

    public void LoginWithToken(AccountType accountType, string token) =>
        qsdk.SdkLoginWithToken(accountType.ToUserType(), token, ProcessLoginResult);

    public bool CanAutoLogin() => qsdk.SdkCanAutoLogin();

    public bool IsCloudRuntime()
    {
        GLog.LogInfo("IsCloudRuntime");
        return qsdk.SdkIsCloudRuntime();
    }

    public bool IsProtocolUpdated() => qsdk.SdkIsProtocolVersionUpdated();

    public bool IsZsdkAccount()
    {
        GLog.LogInfo("IsZsdkAccount");
        return qsdk.SdkIsZsdkAccount();
    }

    /// <summary>Processes the result of a login. If the login failed, the data of the previous login is kept.</summary>
    void ProcessLoginResult(LoginResultRet ret)
    {
        GLog.LogInfo($"LoginResult: {ret}");
        if (!ret.IsSuccess())
        {
            GLog.LogDebug("Login Failed");
            RaiseLoginEvent(ret.ConvertToResult(), null);
        }
        else if (ret.userInfo is not { } user)
        {
            const string MissingUserMessage = "Login success, but ret.userInfo == null";
            GLog.LogError(MissingUserMessage);
            RaiseLoginEvent(new(ErrorCode.AccountUserInfoNullError, MissingUserMessage, ""), null);
        }
        else
        {
            accountInfo = CreateAccountInfo(ret);
            GLog.LogDebug(() => $"Login Success. UserID:{user.userId} OpenID:{accountInfo.OpenID}");
            GLog.LogDebug(() => $"guest {user.isGuest}, {user.userType}, channel {user.channel} {user.channelId}");
            RaiseLoginEvent(new(ErrorCode.Success, "Login Success!", ""), accountInfo);
        }

        // If a handler throws an exception, the remaining handlers are not called.
        void RaiseLoginEvent(Result result, AccountInfo? info)
        {
            AccountLoginEventHandler? handlers = LoginEvent;
            InnerTools.SafeInvoke(() => handlers?.Invoke(result, info));
        }
    }

    /// <summary>
    /// Returns the login data of an answer. If the answer contains no open ID, the platform side is queried for it.
    /// </summary>
    AccountInfo CreateAccountInfo(LoginResultRet ret) => new(ret.token, ret.userInfo, ret.sdkOpenId ?? qsdk.SdkGetSdkOpenId());

    /// <summary>Logs the player out. The login data is cleared even if the platform side reports an error.</summary>
    public void Logout()
    {
        GLog.LogInfo("Logout");
        qsdk.SdkLogoutAccount(ret =>
        {
            GLog.LogDebug($"LogoutResult: {ret}");
            if (ret.IsSuccess())
                GLog.LogInfo("Logout Success.");
            else
                GLog.LogError("Logout Failed.");
            accountInfo = new();
            AccountLogoutEventHandler? handlers = LogoutEvent;
            InnerTools.SafeInvoke(() => handlers?.Invoke(ret.ConvertToResult()));
        });
    }

    /// <summary>Releases the guest of this device. The next login as a guest creates a new guest.</summary>
    public void ResetGuest(AccountResetGuestDelegate? resetGuestCallback) =>
        qsdk.SdkResetGuest(ret => InnerTools.SafeInvoke(() => resetGuestCallback!(ret.ConvertToResult(), ret.needLogout)));

    /// <summary>
    /// Calls the callback with the users who have logged in on this device, starting with the latest. Users that
    /// <see cref="DeleteHistoryUser"/> has removed are missing until their next login.
    /// </summary>
    public void GetHistoryUsers(AccountFetchHistoryUsersDelegate? accountFetchHistoryUsersCallback)
    {
        GLog.LogInfo("GetHistoryUsers");
        qsdk.SdkHistoryUsers(ret =>
            InnerTools.SafeInvoke(() =>
                accountFetchHistoryUsersCallback?.Invoke(
                    ret.ConvertToResult(),
                    [.. (ret.userInfos ?? []).Select(user => new AccountInfo(user))]
                )
            )
        );
    }

    public bool DeleteHistoryUser(string userID)
    {
        GLog.LogInfo("Delete user: " + userID);
        return qsdk.SdkDeleteUser(userID);
    }

    /// <summary>Calls the callback with a token for continuing the game on another device.</summary>
    public void GetLoginRecordForCloudGame(string targetDeviceId, AccountLoginRecordForCloudGame? callback)
    {
        GLog.LogDebug("GetLoginRecordForCloudGame");
        qsdk.SdkGetLoginResultForCloudGame(
            targetDeviceId,
            data =>
            {
                Result? result = InnerTools.ConvertJsonToResult(data);
                AccountInfoForCloudGame record = ReadRecord(data);
                InnerTools.SafeInvoke(() => callback!(result, record));
            }
        );
    }

    static AccountInfoForCloudGame ReadRecord(JsonNode? data)
    {
        try
        {
            return new()
            {
                AccountType = ((QMUserType)DataUtils.GetInt(data!, "userType")).ToAccountType(),
                Token = DataUtils.GetString(data!, "token"),
            };
        }
        catch (Exception exception) when (exception is FormatException or OverflowException or InvalidOperationException)
        {
            GLog.LogDebug("HandleGetLoginRecordForCloudGame:" + exception.Message);
            GLog.LogException(exception);
            return new();
        }
    }
}
