using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

// Login and logout. Logins with a panel share their events, which are passed to the callback of the latest request.
public sealed partial class MainSDK
{
    const string LoginLine = "OnLoginCallBack:";

    public void SdkLogin(Action<LoginResultRet>? callback, Action<CallbackResult>? panelClosedCallback = null) =>
        LoginWithPanel(SDKMethodName.SDKLogin, callback, panelClosedCallback);

    public void SdkSwitchLoginWithUI(Action<LoginResultRet>? callback, Action<CallbackResult>? panelClosedCallback = null) =>
        LoginWithPanel(SDKMethodName.SDKSwitchLoginWithUI, callback, panelClosedCallback);

    static void LoginWithPanel(string target, Action<LoginResultRet>? callback, Action<CallbackResult>? panelClosedCallback)
    {
        Listen(SDKResultName.SDKLoginResult, callback, LoginLine);
        AwaitPanel(SDKResultName.SDKLoginPanelClosedResult, panelClosedCallback);
        UNBridge.Call(target);
    }

    static void AwaitPanel(string eventTarget, Action<CallbackResult>? callback) =>
        EventAnswers.Await(eventTarget, QMUNCallbackHandler.For(callback, "OnPanelClosedCallBack:"));

    public void SdkCloudGameLogin(Action<LoginResultRet>? callback) =>
        LoginByEvent(SDKMethodName.SDKCloudGameLogin, null, callback);

    public void SdkCloudGameLoginV2(Action<LoginResultRet>? callback) =>
        LoginByEvent(SDKMethodName.SDKCloudGameLoginV2, null, callback);

    /// <summary>Logs in with the token of an earlier login.</summary>
    public void SdkLoginWithToken(QMUserType type, string token, Action<LoginResultRet>? callback) =>
        LoginByEvent("requestLoginWithToken", new() { ["userType"] = (int)type, ["token"] = token }, callback);

    static void LoginByEvent(string target, JsonObject? param, Action<LoginResultRet>? callback)
    {
        Listen(SDKResultName.SDKLoginResult, callback, LoginLine);
        UNBridge.Call(target, param);
    }

    public void SdkAuthLoginInterface(QMUserType type, Action<LoginResultRet>? callback) =>
        AwaitEvent(SDKResultName.SDKAuthLoginResult, SDKMethodName.SDKAuthLogin, Type(type), callback, LoginLine);

    public void SdkGuestLoginInterface(Action<LoginResultRet>? callback) =>
        Await(SDKMethodName.SDKGuestLogin, null, callback, LoginLine);

    public void SdkMultiGuestLoginInterface(Action<LoginResultRet>? callback) =>
        Await(SDKMethodName.SdkMultiGuestLoginInterface, null, callback, LoginLine);

    public void SdkAutoLoginInterface(Action<LoginResultRet>? callback) =>
        Await(SDKMethodName.SDKAutoLogin, null, callback, LoginLine);

    public void SdkLastLoginInterface(Action<LoginResultRet>? callback) =>
        Await(SDKMethodName.SDKLastLogin, null, callback, LoginLine);

    public void SdkSwitchLoginInterface(string userId, Action<LoginResultRet>? callback) =>
        Await(SDKMethodName.SDKSwitchLogin, new JsonObject { ["userId"] = userId }, callback, LoginLine);

    public void SDKAutoLoginPoorNetworkInterface(Action<LoginWithPoorNetworkResultRet>? callback) =>
        Await(SDKMethodName.SDKAutoLoginPoorNetwork, null, callback, "OnLoginpoorNetworkCallBack:");

    public bool SdkCanAutoLogin() => AskBool(SDKMethodName.SDKCanAutoLogin);

    public bool SdkGetLoginState() => AskBool(SDKMethodName.SDKLoginState);

    public bool SdkIsFirstLogin() => AskBool(SDKMethodName.SdkIsFirstLogin);

    public bool SdkIsCloudRuntime() => AskBool(SDKMethodName.SDKIsCloudRuntime);

    public bool SdkIsProtocolVersionUpdated() => AskBool(SDKMethodName.SDKProtocolVersion);

    public bool SdkIsZsdkAccount() => Ask(SDKMethodName.SdkIsZsdkAccount, null, true);

    /// <summary>Returns the data of the current login. Its fields are empty if no user is logged in.</summary>
    public LoginResultFullRet SdkGetLoginResult() =>
        SdkUtil.ToObject<LoginResultFullRet>(
            Ask<JsonNode>(SDKMethodName.SDKGetLoginResultSync, new JsonObject(), new JsonObject())
        );

    public void SdkLogoutAccount(Action<CallbackResult>? callback)
    {
        LogUtils.D("Sdk -- Pallad -- Logout");
        Await(SDKMethodName.SDKLogout, null, callback, "OnLogoutCallBack:");
    }

    public void SdkLogoutAndSetTokenExpired(Action<CallbackResult>? callback)
    {
        LogUtils.D("Sdk -- Pallad -- SdkLogoutAndSetTokenExpired");
        Await(SDKMethodName.SDKLogoutAndSetTokenExpired, null, callback, "OnLogoutAndSetTokenExpiredCallBack:");
    }

    public void SdkResetGuest(Action<ResetGuestResult>? callback) =>
        Await(SDKMethodName.SDKResetGuest, null, callback, "OnResetGuestCallback:");

    public void SdkHistoryUsers(Action<HistoryUserResult>? callback) =>
        Await(SDKMethodName.SDKHistoryUsers, null, callback, "OnHistoryUserInterfaceCallback:");

    public bool SdkDeleteUser(string userId) => AskBool(SDKMethodName.SDKDeleteUser, new JsonObject { ["userId"] = userId });

    /// <summary>Passes the answer to the callback as JSON.</summary>
    public void SdkGetLoginResultForCloudGame(string targetDeviceId, Action<JsonNode?> callback) =>
        UNBridge.Call(
            "getLoginResultForCloudGame",
            new JsonObject { ["targetDeviceId"] = targetDeviceId },
            QMUNCallbackHandler.ForJson(callback, "HandleGetLoginRecordForCloudGame:")
        );

    static JsonObject Type(QMUserType type) => new() { ["type"] = (int)type };
}
