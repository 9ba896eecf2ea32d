using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

// Login and logout. Logins with a panel share their events, which are passed to the callback of the latest request.
public sealed partial class MainSDK
{
    const string LoginLogPrefix = "OnLoginCallBack:";

    public void SdkLogin(Action<LoginResultRet>? callback, Action<CallbackResult>? panelClosedCallback = null) =>
        LoginWithPanel(SDKMethodName.SDKLogin, callback, panelClosedCallback);

    public void SdkSwitchLoginWithUI(Action<LoginResultRet>? callback, Action<CallbackResult>? panelClosedCallback = null) =>
        LoginWithPanel(SDKMethodName.SDKSwitchLoginWithUI, callback, panelClosedCallback);

    static void LoginWithPanel(string target, Action<LoginResultRet>? callback, Action<CallbackResult>? panelClosedCallback)
    {
        Listen(SDKResultName.SDKLoginResult, callback, LoginLogPrefix);
        AddPanelCallback(SDKResultName.SDKLoginPanelClosedResult, panelClosedCallback);
        UNBridge.Call(target);
    }

    static void AddPanelCallback(string eventTarget, Action<CallbackResult>? callback) =>
        EventAnswers.AddCallBack(eventTarget, QMUNCallbackHandler.Create(callback, "OnPanelClosedCallBack:"));

    public void SdkCloudGameLogin(Action<LoginResultRet>? callback) =>
        LoginWithEvent(SDKMethodName.SDKCloudGameLogin, null, callback);

    public void SdkCloudGameLoginV2(Action<LoginResultRet>? callback) =>
        LoginWithEvent(SDKMethodName.SDKCloudGameLoginV2, null, callback);

    /// <summary>Logs in with the token of an earlier login.</summary>
    public void SdkLoginWithToken(QMUserType type, string token, Action<LoginResultRet>? callback) =>
        LoginWithEvent("requestLoginWithToken", new() { ["userType"] = (int)type, ["token"] = token }, callback);

    static void LoginWithEvent(string target, JsonObject? param, Action<LoginResultRet>? callback)
    {
        Listen(SDKResultName.SDKLoginResult, callback, LoginLogPrefix);
        UNBridge.Call(target, param);
    }

    public void SdkAuthLoginInterface(QMUserType type, Action<LoginResultRet>? callback) =>
        SendEventRequest(
            SDKResultName.SDKAuthLoginResult,
            SDKMethodName.SDKAuthLogin,
            CreateTypeParameter(type),
            callback,
            LoginLogPrefix
        );

    public void SdkGuestLoginInterface(Action<LoginResultRet>? callback) =>
        SendRequest(SDKMethodName.SDKGuestLogin, null, callback, LoginLogPrefix);

    public void SdkMultiGuestLoginInterface(Action<LoginResultRet>? callback) =>
        SendRequest(SDKMethodName.SdkMultiGuestLoginInterface, null, callback, LoginLogPrefix);

    public void SdkAutoLoginInterface(Action<LoginResultRet>? callback) =>
        SendRequest(SDKMethodName.SDKAutoLogin, null, callback, LoginLogPrefix);

    public void SdkLastLoginInterface(Action<LoginResultRet>? callback) =>
        SendRequest(SDKMethodName.SDKLastLogin, null, callback, LoginLogPrefix);

    public void SdkSwitchLoginInterface(string userId, Action<LoginResultRet>? callback) =>
        SendRequest(SDKMethodName.SDKSwitchLogin, new JsonObject { ["userId"] = userId }, callback, LoginLogPrefix);

    public void SDKAutoLoginPoorNetworkInterface(Action<LoginWithPoorNetworkResultRet>? callback) =>
        SendRequest(SDKMethodName.SDKAutoLoginPoorNetwork, null, callback, "OnLoginpoorNetworkCallBack:");

    public bool SdkCanAutoLogin() => QueryBool(SDKMethodName.SDKCanAutoLogin);

    public bool SdkGetLoginState() => QueryBool(SDKMethodName.SDKLoginState);

    public bool SdkIsFirstLogin() => QueryBool(SDKMethodName.SdkIsFirstLogin);

    public bool SdkIsCloudRuntime() => QueryBool(SDKMethodName.SDKIsCloudRuntime);

    public bool SdkIsProtocolVersionUpdated() => QueryBool(SDKMethodName.SDKProtocolVersion);

    public bool SdkIsZsdkAccount() => Query(SDKMethodName.SdkIsZsdkAccount, null, true);

    /// <summary>Returns the data of the current login. Its fields are empty if no user is logged in.</summary>
    public LoginResultFullRet SdkGetLoginResult() =>
        SdkUtil.ToObject<LoginResultFullRet>(
            Query<JsonNode>(SDKMethodName.SDKGetLoginResultSync, new JsonObject(), new JsonObject())
        );

    public void SdkLogoutAccount(Action<CallbackResult>? callback)
    {
        LogUtils.D("Sdk -- Pallad -- Logout");
        SendRequest(SDKMethodName.SDKLogout, null, callback, "OnLogoutCallBack:");
    }

    public void SdkLogoutAndSetTokenExpired(Action<CallbackResult>? callback)
    {
        LogUtils.D("Sdk -- Pallad -- SdkLogoutAndSetTokenExpired");
        SendRequest(SDKMethodName.SDKLogoutAndSetTokenExpired, null, callback, "OnLogoutAndSetTokenExpiredCallBack:");
    }

    public void SdkResetGuest(Action<ResetGuestResult>? callback) =>
        SendRequest(SDKMethodName.SDKResetGuest, null, callback, "OnResetGuestCallback:");

    public void SdkHistoryUsers(Action<HistoryUserResult>? callback) =>
        SendRequest(SDKMethodName.SDKHistoryUsers, null, callback, "OnHistoryUserInterfaceCallback:");

    public bool SdkDeleteUser(string userId) => QueryBool(SDKMethodName.SDKDeleteUser, new JsonObject { ["userId"] = userId });

    /// <summary>Requests the user type and the token of the current login, which the callback receives as JSON.</summary>
    public void SdkGetLoginResultForCloudGame(string targetDeviceId, Action<JsonNode?> callback) =>
        UNBridge.Call(
            "getLoginResultForCloudGame",
            new JsonObject { ["targetDeviceId"] = targetDeviceId },
            QMUNCallbackHandler.CreateForJson(callback, "HandleGetLoginRecordForCloudGame:")
        );

    static JsonObject CreateTypeParameter(QMUserType type) => new() { ["type"] = (int)type };
}
