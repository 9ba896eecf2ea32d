using System.Text.Json.Nodes;
using QSDK;
using UNBridgeLib;

namespace QMSDK;

// The player's age, real name, consent and friends, and the popup that offers to install the game. The compliance services use
// separate names for some of these requests.
public sealed partial class MainSDK
{
    public bool SdkQueryAgeGateStatus() => QueryBool(SDKMethodName.SdkQueryAgeGateStatus);

    public void SdkModifyAgeGateStatus(bool status) =>
        UNBridge.Call(SDKMethodName.SdkModifyAgeGateStatus, new JsonObject { ["status"] = status });

    public void SdkJudgeAgeGate(Action<JudgeAgeGateResult>? callback) =>
        SendRequest(SDKMethodName.SdkJudgeAgeGate, null, callback, "judgeAgeGateCallback:");

    public void SdkComplianceJudgeAgeGate(Action<JudgeAgeGateResult>? callback) =>
        SendRequest("complianceJudgeAgeGateInterface", null, callback, "judgeAgeGateCallback:");

    public void SdkAgeGateInterface(Action<AgeGateResult>? callback) =>
        SendEventRequest(SDKResultName.SDKAgeGateResult, SDKMethodName.SdkAgeGateInterface, null, callback, "OnAgeGateCallback:");

    public void SdkIsVerified(Action<VerifiedResult>? callback)
    {
        LogUtils.D("Sdk -- Pallad -- SdkIsVerified");
        SendRequest(SDKMethodName.SDKIsVerified, new JsonObject(), callback, "OnIsVerifiedCallBack --- ");
    }

    public void SdkRealNameAuth(Action<CallbackResult>? callback)
    {
        LogUtils.D("Sdk -- Pallad -- SdkRealNameAuth");
        SendEventRequest(
            SDKResultName.SDKRealNameResult,
            SDKMethodName.SDKRealNameAuth,
            null,
            callback,
            "OnRealNameAuthCallback --- "
        );
    }

    public void SdkQueryIsCookieUsed(Action<QueryIsCookieUsedResult>? callback)
    {
        LogUtils.D("Sdk -- Pallad -- SdkQueryIsCookieUsed");
        SendRequest(SDKMethodName.SdkQueryIsCookieUsed, null, callback, "OnQueryIsCookieUsedCallback:");
    }

    public void SdkModifyCookieUseStatus(bool status, Action<CallbackResult>? callback)
    {
        LogUtils.D("Sdk -- Pallad -- SdkModifyCookieUseStatus");
        SendRequest(
            SDKMethodName.SdkModifyCookieUseStatus,
            new JsonObject { ["status"] = status },
            callback,
            "OnModifyCookieUseStatusCallback:"
        );
    }

    public void SdkComplianceQueryIsCookieUsed(Action<QueryIsCookieUsedResult>? callback) =>
        SendRequest("complianceQueryCookieSwitchStatusInterface", null, callback, "queryIsCookieUsedCallback:");

    public void SdkComplianceModifyCookieUseStatus(bool status, Action<CallbackResult>? callback) =>
        SendRequest(
            "complianceModifyCookieSwitchStatusInterface",
            new JsonObject { ["status"] = status },
            callback,
            "modifyCookieUseStatusCallback:"
        );

    public void SdkSetUserHasAgreedProtocolsUpdate() => UNBridge.Call("setUserHasAgreedProtocolsUpdate");

    public void SdkShowLicenseUpdateGuide(Action<ProtocolUpdateWithUIResult> callback) =>
        SendEventRequest(
            "showLicenseUpdateGuideResult",
            "showLicenseUpdateGuide",
            null,
            callback,
            "OnLicenseUpdateGuideCallBack:"
        );

    public void SdkShowLicense(Action<CallbackResult> panelClosedCallback) =>
        SendEventRequest(
            SDKResultName.SDKManagementPanelClosedResult,
            "requestShowLicense",
            null,
            panelClosedCallback,
            "OnPanelClosedCallBack:"
        );

    public void SdkProtocolAddress(Action<ProtocolAddressResult>? callback) =>
        SendRequest("requestProtocolAddress", null, callback, "OnProtocolAddressCallBack:");

    /// <summary>Calls the callback whenever the install popup can be shown.</summary>
    public void SdkListenToInstallPopup(Action callback) =>
        Listen("kOnReceiveCanPopNoti", _ => callback(), "OnPopupAvailableEvent:");

    public int SdkInstallPopupType() => UNBridge.CallSync("popupType", new JsonObject()) as int? ?? 0;

    public void SdkShowInstallPopup() => UNBridge.Call("show", new JsonObject());

    public void SdkConfirmInstallPopup() => UNBridge.Call("onClickConfirm", new JsonObject());

    public void SdkCancelInstallPopup() => UNBridge.Call("onClickCancel", new JsonObject());

    public void SdkCloseInstallPopup() => UNBridge.Call("onClickClose", new JsonObject());

    public void SdkHasOpenFriendChainPermission(QMUserType type, Action<HasOpenFriendChainPermissionResultRet>? callback) =>
        SendRequest(
            SDKMethodName.SdkHasOpenFriendChainPermission,
            CreateTypeParameter(type),
            callback,
            "OnHasOpenFriendChainPermissionCallback:"
        );

    public void SdkFetchFriendChainInfo(QMUserType type, bool needRoleInfo, Action<FriendChainSDKResultRet>? callback) =>
        SendRequest(
            SDKMethodName.SdkFetchFriendChainInfo,
            new JsonObject { ["type"] = (int)type, ["needRoleInfo"] = needRoleInfo },
            callback,
            "OnFriendChainInfoCallback:"
        );

    public void SdkSetupFacebookAutoEnabled(bool autoEnabled) =>
        UNBridge.Call(SDKMethodName.SdkSetupFacebookAutoEnabled, new JsonObject { ["autoEnabled"] = autoEnabled });
}
