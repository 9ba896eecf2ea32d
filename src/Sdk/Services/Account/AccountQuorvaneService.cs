using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using UNBridgeLib;

namespace QSDK;

/// <summary>
/// The player's account. Whatever way he logs in, <see cref="LoginEvent"/> tells how it went, and <see cref="GetLoginRecord"/> says
/// afterwards who he is.
/// </summary>
[ScriptApi]
public sealed partial class AccountQuorvaneService : IAccountQuorvaneService
{
    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;
    AccountInfo _accountInfo = new();

    public event AccountLoginEventHandler? LoginEvent;
    public event AccountLogoutEventHandler? LogoutEvent;

    /// <summary>Never raised: nobody here asks for a real name.</summary>
    public event AccountRealNameAuthEventHandler? RealNameAuthEvent
    {
        add { }
        remove { }
    }

    /// <summary>Who is logged in; an empty record when nobody is.</summary>
    public AccountInfo GetLoginRecord() => _accountInfo;

    public bool HasLogined =>
        !string.IsNullOrEmpty(_accountInfo.OpenID)
        && !string.IsNullOrEmpty(_accountInfo.UserID)
        && !string.IsNullOrEmpty(_accountInfo.Token)
        && qsdk.SdkGetLoginState();

    public void LoginWithUI(AccountPanelClosedDelegate? accountPanelClosedDelegate = null)
    {
        GLog.LogInfo("LoginWithUI");
        qsdk.SdkLogin(ProcessLoginResult, Closed(accountPanelClosedDelegate));
    }

    public void SwitchLoginWithUI(AccountPanelClosedDelegate? accountPanelClosedCallback = null)
    {
        GLog.LogInfo("Switch with UI");
        qsdk.SdkSwitchLoginWithUI(ProcessLoginResult, Closed(accountPanelClosedCallback));
    }

    static Action<CallbackResult> Closed(AccountPanelClosedDelegate? callback) =>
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

    /// <summary>The end of every login. A failed one leaves the record of the former.</summary>
    void ProcessLoginResult(LoginResultRet ret)
    {
        GLog.LogInfo($"LoginResult: {ret}");
        if (!ret.IsSuccess())
        {
            GLog.LogDebug("Login Failed");
            Tell(ret.ConvertToResult(), null);
        }
        else if (ret.userInfo is not { } user)
        {
            const string Missing = "Login success, but ret.userInfo == null";
            GLog.LogError(Missing);
            Tell(new(ErrorCode.AccountUserInfoNullError, Missing, ""), null);
        }
        else
        {
            _accountInfo = RecordOf(ret);
            GLog.LogDebug(() => $"Login Success. UserID:{user.userId} OpenID:{_accountInfo.OpenID}");
            GLog.LogDebug(() => $"guest {user.isGuest}, {user.userType}, channel {user.channel} {user.channelId}");
            Tell(new(ErrorCode.Success, "Login Success!", ""), _accountInfo);
        }

        // The first handler with a fault ends the round.
        void Tell(Result result, AccountInfo? info)
        {
            AccountLoginEventHandler? handlers = LoginEvent;
            InnerTools.SafeInvoke(() => handlers?.Invoke(result, info));
        }
    }

    /// <summary>Since its answer the platform side may have logged the player out, and then it knows of nobody any more.</summary>
    AccountInfo RecordOf(LoginResultRet ret) => new(ret.token, ret.userInfo, ret.sdkOpenId ?? qsdk.SdkGetSdkOpenId());

    /// <summary>Forgets who is logged in, also when the platform side could not do its part.</summary>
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
            _accountInfo = new();
            AccountLogoutEventHandler? handlers = LogoutEvent;
            InnerTools.SafeInvoke(() => handlers?.Invoke(ret.ConvertToResult()));
        });
    }

    /// <summary>Parts the device from its guest: the next login as a guest is a new player.</summary>
    public void ResetGuest(AccountResetGuestDelegate? resetGuestCallback) =>
        qsdk.SdkResetGuest(ret => InnerTools.SafeInvoke(() => resetGuestCallback!(ret.ConvertToResult(), ret.needLogout)));

    /// <summary>Who has logged in on this device, the latest first.</summary>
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

    /// <summary>A token with which the player goes on in a game that runs elsewhere.</summary>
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
        catch (Exception fault) when (fault is FormatException or OverflowException or InvalidOperationException)
        {
            GLog.LogDebug("HandleGetLoginRecordForCloudGame:" + fault.Message);
            GLog.LogException(fault);
            return new();
        }
    }
}
