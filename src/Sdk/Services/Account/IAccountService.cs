using Engine;
using QMSDK;

namespace QSDK;

public interface IAccountService : IService
{
    void Logout();
    bool HasLogined { get; }
    AccountInfo GetLoginRecord();
}

/// <summary>Logs players in and binds login methods to their accounts.</summary>
[ScriptApi(WithoutMembers = true)]
public interface IAccountQuorvaneService : IAccountService
{
    event AccountLoginEventHandler? LoginEvent;
    event AccountLogoutEventHandler? LogoutEvent;
    event AccountRealNameAuthEventHandler? RealNameAuthEvent;

    void LoginWithUI(AccountPanelClosedDelegate? accountPanelClosedDelegate);
    void LoginWithoutUI(AccountType accountType);
    void ResetGuest(AccountResetGuestDelegate? resetGuestCallback);
    bool IsProtocolUpdated();
    bool IsCloudRuntime();
    bool CanAutoLogin();
    void LoginWithSuccessionCode(string successionID, string successionCode);
    void SwitchLogin(string userID);
    void SwitchLoginWithUI(AccountPanelClosedDelegate? accountPanelClosedCallback);
    void GenerateSuccessionCode(string? successionCode, AccountFetchSuccessionCodeDelegate? accountFetchSuccessionCodeCallback);
    void ChangeSuccessionCode(string? successionCode, AccountFetchSuccessionCodeDelegate? accountFetchSuccessionCodeCallback);
    void QuerySuccessionCode(AccountFetchSuccessionCodeDelegate? accountFetchSuccessionCodeCallback);
    void GetHistoryUsers(AccountFetchHistoryUsersDelegate? accountFetchHistoryUsersCallback);
    bool DeleteHistoryUser(string userID);
    void BindThirdPartyWithoutUI(AccountType type, AccountBindWithoutUIAccountDelegate? bindWithoutUIAccountCallback);
    void BindThirdPartyWithUI(
        AccountBindAccountDelegate? accountBindAccountCallback,
        AccountPanelClosedDelegate? panelClosedCallback
    );
    void ForceMultipleBind(bool force, AccountBindWithoutUIAccountDelegate? bindWithoutUIAccountCallback);
    void Unbind(AccountType type, AccountUnbindWithoutUIAccountDelegate? bindWithoutUIAccountCallback);
    bool HasPassedAgeGate();
    void FetchInfoForInferUserAge(FetchInfoForInferUserAgeDelegate? fetchInfoForInferUserAgeCallback);
    void ModifyAgeGateStatus(bool status);
    void ShowAgeGatePanel(AccountShowAgeGatePanelDelegate? showAgeGatePanelCallback);
    void QueryOpenIDByUserID(string userID, QueryOpenIDDelegate? queryOpenIDDelegate);
    void QueryIsCookieUsed(QueryIsCookieUsedDelegate? queryIsCookieUsedDelegate);
    void ModifyCookieUseStatus(bool useCookie, ModifyCookieUseStatusDelegate? modifyCookieUseStatusCallback);
    void CreateAccountCode(string accountPassword, CreateAccountCodeDelegate? createAccountCodeCallback);
    void QueryAccountCode(QueryAccountCodeDelegate? queryAccountCodeCallback);
    void ModifyAccountPassword(string newAccountPassword, ModifyAccountPasswordDelegate? modifyAccountPasswordCallback);
    void ModifyAccountPassword(
        string newAccountPassword,
        string? oldAccountPassword,
        ModifyAccountPasswordDelegate? modifyAccountPasswordCallback
    );
    void LoginWithAccountCode(string accountCode, string accountPassword);
    void LoginWithEmail(string email, string password);
    void SendEmailCode(string email, EmailOptType type, EmailSendCodeDelegate? sendEmailCodeCallback);
    void SetEmailPassword(
        EmailOptType type,
        string email,
        string code,
        string password,
        EmailSetPasswordDelegate? emailSetPasswordCallback
    );
    void BindEmailWithoutUI(string email, string password, AccountBindWithoutUIAccountDelegate? bindWithoutUIAccountCallback);
    void BindPhoneWithoutUI(string mobile, string code, AccountBindWithoutUIAccountDelegate? bindWithoutUIAccountCallback);
    void UnbindPhone(string mobile, string code, AccountUnbindWithoutUIAccountDelegate? bindWithoutUIAccountCallback);
    bool IsZsdkAccount();
    void LoginWithPhone(string mobile, string code);
    void SendSMSCode(string mobile, PhoneOptType type, SendSMSCodeDelegate? sendSmsCodeDelegate);
    void GetLoginRecordForCloudGame(string targetDeviceId, AccountLoginRecordForCloudGame? callback);
    void LoginWithToken(AccountType accountType, string token);
}

/// <summary>Provides access to the player's account. Scripts call <c>Account.get_Service()</c>.</summary>
[ScriptApi]
public static class Account
{
    public static IAccountQuorvaneService? Service =>
        ServiceProvider.Instance.GetService(ServiceType.Account, "Quorvane") as IAccountQuorvaneService;
}
