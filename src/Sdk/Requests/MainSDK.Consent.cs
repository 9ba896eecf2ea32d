using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

// The player's age, name, consent and friends.
public sealed partial class MainSDK
{
    public bool SdkQueryAgeGateStatus() => AskBool(SDKMethodName.SdkQueryAgeGateStatus);

    public void SdkModifyAgeGateStatus(bool status) =>
        UNBridge.Call(SDKMethodName.SdkModifyAgeGateStatus, new JsonObject { ["status"] = status });

    public void SdkJudgeAgeGate(Action<JudgeAgeGateResult>? callback) =>
        Await(SDKMethodName.SdkJudgeAgeGate, null, callback, "judgeAgeGateCallback:");

    public void SdkAgeGateInterface(Action<AgeGateResult>? callback) =>
        AwaitEvent(SDKResultName.SDKAgeGateResult, SDKMethodName.SdkAgeGateInterface, null, callback, "OnAgeGateCallback:");

    public void SdkIsVerified(Action<VerifiedResult>? callback)
    {
        LogUtils.D("Sdk -- Pallad -- SdkIsVerified");
        Await(SDKMethodName.SDKIsVerified, new JsonObject(), callback, "OnIsVerifiedCallBack --- ");
    }

    public void SdkRealNameAuth(Action<CallbackResult>? callback)
    {
        LogUtils.D("Sdk -- Pallad -- SdkRealNameAuth");
        AwaitEvent(SDKResultName.SDKRealNameResult, SDKMethodName.SDKRealNameAuth, null, callback, "OnRealNameAuthCallback --- ");
    }

    public void SdkQueryIsCookieUsed(Action<QueryIsCookieUsedResult>? callback)
    {
        LogUtils.D("Sdk -- Pallad -- SdkQueryIsCookieUsed");
        Await(SDKMethodName.SdkQueryIsCookieUsed, null, callback, "OnQueryIsCookieUsedCallback:");
    }

    public void SdkModifyCookieUseStatus(bool status, Action<CallbackResult>? callback)
    {
        LogUtils.D("Sdk -- Pallad -- SdkModifyCookieUseStatus");
        Await(
            SDKMethodName.SdkModifyCookieUseStatus,
            new JsonObject { ["status"] = status },
            callback,
            "OnModifyCookieUseStatusCallback:"
        );
    }

    public void SdkHasOpenFriendChainPermission(QMUserType type, Action<HasOpenFriendChainPermissionResultRet>? callback) =>
        Await(SDKMethodName.SdkHasOpenFriendChainPermission, Type(type), callback, "OnHasOpenFriendChainPermissionCallback:");

    public void SdkFetchFriendChainInfo(QMUserType type, bool needRoleInfo, Action<FriendChainSDKResultRet>? callback) =>
        Await(
            SDKMethodName.SdkFetchFriendChainInfo,
            new JsonObject { ["type"] = (int)type, ["needRoleInfo"] = needRoleInfo },
            callback,
            "OnFriendChainInfoCallback:"
        );

    public void SdkSetupFacebookAutoEnabled(bool autoEnabled) =>
        UNBridge.Call(SDKMethodName.SdkSetupFacebookAutoEnabled, new JsonObject { ["autoEnabled"] = autoEnabled });
}
