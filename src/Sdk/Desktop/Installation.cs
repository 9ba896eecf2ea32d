using System.Net.NetworkInformation;
using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>The start, and what this installation is: its ids, its language and the switches for testers, which outlast the run.</summary>
[Raises("deviceInfoUpdateEvent")]
sealed class Installation : PlatformService
{
    [Answers("requestSDKInit")]
    JsonObject Start() => Ok;

    /// <summary>Nobody has to know that a part of the game has started.</summary>
    [Answers("registerWebView", "registerCrash", "registerFriendChainModule", "qsdkRequestTrackingAuthorization")]
    void Ignore() { }

    /// <summary>What the game says of itself at every start.</summary>
    [Answers("setConfigurationDictionary", "setGameInfo", "setQMPatchVersion", "requestSetDebugMode", "requestRecyclePing")]
    void Take() { }

    [Answers("registerAppService", Event = "requestDeepLinkURLResult")]
    JsonObject? TellStartLink() => DesktopPlatform.StartLink is { } link ? new() { ["data"] = link } : null;

    [Answers("requestOnExit")]
    JsonObject AskBeforeExit() => new() { ["hasDialog"] = false };

    [Answers("requestDeviceId")]
    string DeviceId() => Ids().deviceId;

    [Answers("requestInstallId")]
    string InstallId() => Ids().installId;

    [Answers("fetchDeviceInfo", Event = "fetchDeviceInfoResultEvent")]
    JsonObject FetchIds()
    {
        ProfileData ids = Ids();
        return new() { ["deviceID"] = ids.deviceId, ["installID"] = ids.installId };
    }

    /// <summary>The accounts stay.</summary>
    [Answers("requestClearDidAndIid")]
    string ClearIds()
    {
        Platform.Profile.Change(MakeIds);
        return bool.TrueString;
    }

    ProfileData Ids() => Platform.Profile.Data is { deviceId: not "" } data ? data : Platform.Profile.Change(EnsureIds);

    static ProfileData EnsureIds(ProfileData data) => data.deviceId == "" ? MakeIds(data) : data;

    static ProfileData MakeIds(ProfileData data)
    {
        data.deviceId = $"{RandomId.Number()}";
        data.installId = $"{RandomId.Number()}";
        return data;
    }

    [Answers("requestAppId")]
    string AppId() => Application.identifier;

    [Answers("getChannel", "getChannelOp", "requestDownloadSource")]
    string Channel() => "desktop";

    [Answers("getQSDKVersion")]
    string Version() => MainSDK.Version;

    [Answers("isPCAndroidGameEnv")]
    bool No() => false;

    [Answers("requestCurrentNetState")]
    int NetState() => NetworkInterface.GetIsNetworkAvailable() ? 1 : 0;

    [Answers("requestSetLanguage")]
    void SetLanguage(JsonObject param) => Remember(data => data.language = DataUtils.GetString(param, "language"));

    [Answers("setDebug")]
    void SetDebug(JsonObject param) => Remember(data => data.debug = IsOn(param));

    [Answers("SdkIsDebugEnable")]
    bool IsDebug() => Platform.Profile.Data.debug;

    [Answers("setRNDebugEnable")]
    void SetPagesDebug(JsonObject param) => Remember(data => data.pagesDebug = IsOn(param));

    [Answers("SdkIsRNDebugEnable")]
    bool IsPagesDebug() => Platform.Profile.Data.pagesDebug;

    [Answers("setSandboxEnable")]
    void SetSandbox(JsonObject param) => Remember(data => data.sandbox = IsOn(param));

    [Answers("SdkIsSandboxEnable")]
    bool IsSandbox() => Platform.Profile.Data.sandbox;

    [Answers("setZQVEnable")]
    void SetTestEnvironment(JsonObject param) => Remember(data => data.testEnvironment = IsOn(param));

    [Answers("SdkIsZQVEnable")]
    bool IsTestEnvironment() => Platform.Profile.Data.testEnvironment;

    static bool IsOn(JsonObject param) => param["enable"]!.GetValue<bool>();
}
