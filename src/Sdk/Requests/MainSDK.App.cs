using System.Text.Json.Nodes;
using Engine;
using UNBridgeLib;

namespace QMSDK;

// Initialization, settings and identity of the application.
public sealed partial class MainSDK
{
    public void SdkInit(Action<CallbackResult>? callback)
    {
        SendRequest<CallbackResult>(SDKMethodName.SDKInit, null, ReportAndForward, "OnInitCallBack: ");
        UNBridge.Call("registerWebView");
        UNBridge.Call(SDKMethodName.SdkCrashInit);
        UNBridge.Call(SDKMethodName.SDKFriendChainInit);

        void ReportAndForward(CallbackResult result)
        {
            if (result.IsSuccess())
                ReportStart();
            SdkUtil.InvokeAction(callback, result);
        }
    }

    /// <summary>Registers the use of a service, for example "AgeGate" or "Cookie".</summary>
    public void SdkRegister(string service) => UNBridge.Call("register" + service);

    static void ReportStart()
    {
        SdkUtil.SdkMonitorEvent("qsdk_pallad_sdk_init");
        SdkUtil.SdkTrackSDKEvent(
            "qsdk_version_upload",
            new()
            {
                ["platform"] = "pallad",
                ["component_name"] = "pallad",
                ["component_version"] = Version,
                ["game_version"] = Application.version,
            }
        );
    }

    public void SDKUpdateConfig(Dictionary<string, object?> extraParams)
    {
        LogUtils.D("Sdk -- Pallad -- SDKUpdateConfig");
        UNBridge.Call(SDKMethodName.SDKUpdateConfig, new JsonObject { ["config"] = SdkUtil.ToJson(extraParams) });
    }

    public void SDKSetGameInfo(JsonNode? gameInfo)
    {
        LogUtils.D("Sdk -- Pallad --SDKSetGameInfo");
        UNBridge.Call(SDKMethodName.SDKSetGameInfo, new JsonObject { ["gameInfo"] = gameInfo });
    }

    public void SdkSetDebugMode(bool debug) => UNBridge.Call(SDKMethodName.SDKSetDebugMode, new JsonObject { ["debug"] = debug });

    public void SetQMPatchVersion(string version) =>
        UNBridge.Call(SDKMethodName.SDKSetPatchVersion, new JsonObject { ["version"] = version });

    public void SdkChangeLanguage(string language) =>
        UNBridge.Call(SDKMethodName.SdkSetLanguage, new JsonObject { ["language"] = language });

    public bool SDKIsAvailable(string apiName)
    {
        LogUtils.D("Sdk -- Pallad --IsAvaliable");
        return QueryBool(SDKMethodName.SDKIsAvaliable, new JsonObject { ["apiName"] = apiName });
    }

    public void SdkOnExit(Action<OnExitResult>? callback)
    {
        LogUtils.D("Sdk -- Pallad -- onExit");
        SendRequest(SDKMethodName.SdkOnExit, null, callback, "OnExitCallBack --- ");
    }

    public void SDKRequestPermission(List<string> permissions, IRequestPermissionCallback callback)
    {
        LogUtils.D("SDKRequestPermission");
        Listen<PrivacyResult>(SDKResultName.SDKPrivacyResult, callback.onPrivacyResult, "OnPrivacyCallBack: ");
        SendEventRequest<PermissionRequestResult>(
            SDKResultName.SDKRequestPermissionsResult,
            SDKMethodName.SDKRequestPermissions,
            new JsonObject { ["permissions"] = ToJsonArray(permissions) },
            callback.OnPermissionResult,
            "OnPermissionCallBack: "
        );
    }

    public void SDKRequestAppTracking()
    {
        LogUtils.D("SDKRequestAppTracking");
        UNBridge.Call(SDKMethodName.SDKRequestAppTracking);
    }

    public string SdkGetDeviceId() => QueryText(SDKMethodName.SDKGetDeviceId);

    public string SdkGetInstallId() => QueryText(SDKMethodName.SDKGetInstallId);

    public string SDKGetDownloadSource() => QueryText(SDKMethodName.SDKGetDownloadSource);

    public string SdkGetChannel() => Query(SDKMethodName.SDKGetChannel, null, "");

    public string SdkGetChannelOp() => Query(SDKMethodName.SDKGetChannelOp, null, "");

    public string SdkGetAppId() => Query(SDKMethodName.SDKGetAppId, null, "");

    public string SdkGetSDKVersion() => Query(SDKMethodName.SDKGetSDKVersion, null, "");

    /// <summary>Registers a callback for the link with which the player opened the game.</summary>
    public void SdkRegisterAppService(Action<JsonNode?> linkCallback)
    {
        Listen("requestDeepLinkURLResult", linkCallback, "OnDeeplinkURLCallback:");
        UNBridge.Call("registerAppService");
    }

    /// <param name="timeout">The timeout in milliseconds.</param>
    public void SdkFetchDeviceInfo(int timeout, Action<JsonNode?> callback) =>
        EventAnswers.Call(
            "fetchDeviceInfo",
            new JsonObject { ["timeout"] = timeout },
            "fetchDeviceInfoResultEvent",
            QMUNCallbackHandler.CreateForJson(callback, "onRequestDeviceInfocallback:")
        );

    /// <summary>
    /// Calls the callback once with the device ID and the install ID, when the platform side reports that they have changed.
    /// </summary>
    public void SdkAwaitDeviceInfo(Action<JsonNode?> callback)
    {
        const string Event = "deviceInfoUpdateEvent";
        Listen(Event, Forward, "onDeviceInfoUpdateEventHandler:");

        void Forward(JsonNode? data)
        {
            UNBridge.UnListen(Event);
            callback(data);
        }
    }

    /// <summary>Replaces the device ID and the install ID. Returns false if this failed.</summary>
    public bool SdkClearDeviceIdAndInstallId() =>
        bool.TryParse(QueryText(SDKMethodName.SDKClearDidAndIid), out bool isCleared) && isCleared;

    /// <summary>Returns the state of each permission by its number: 1 if the permission is granted, otherwise 0.</summary>
    public Dictionary<string, int> SdkGetAllPermissionsStates() =>
        SdkUtil.ToObject<Dictionary<string, int>>(QueryText("getAllPermissionsStates")) ?? [];

    public void SdkChangePermissionState(int permission, bool newState) =>
        UNBridge.Call("changePermissionState", new JsonObject { ["permission"] = permission, ["newState"] = newState });

    public bool IsPCAndroidGameEnv() => QueryBool(SDKMethodName.SdkIsPCAndroidGameEnv);
}

/// <summary>Receives the player's decisions about permissions.</summary>
public interface IRequestPermissionCallback
{
    void OnPermissionResult(PermissionRequestResult result);
    void onPrivacyResult(PrivacyResult result);
}
