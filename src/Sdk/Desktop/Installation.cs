using System.Diagnostics;
using System.Net.NetworkInformation;
using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Installation))]

namespace Sdk.Desktop;

/// <summary>
/// Starts the SDK and provides the data of this installation, which is kept between runs: IDs, language and debug switches.
/// </summary>
[Raises("deviceInfoUpdateEvent")]
sealed class Installation : PlatformService
{
    ProfileData? unsavedIds;
    bool hasNetwork;
    long lastNetworkCheck;

    [Answers("requestSDKInit")]
    JsonObject Start() => Ok;

    /// <summary>Accepts registrations that need no action on a desktop.</summary>
    [Answers("registerWebView", "registerCrash", "registerFriendChainModule", "qsdkRequestTrackingAuthorization")]
    void Ignore() { }

    /// <summary>Accepts settings that the game sends at every start. They are not used on a desktop.</summary>
    [Answers("setConfigurationDictionary", "setGameInfo", "requestSetDebugMode", "requestRecyclePing")]
    void IgnoreSettings() { }

    [Answers("registerAppService", Event = "requestDeepLinkURLResult")]
    JsonObject? GetStartLink() => Platform.StartLink is { } link ? new() { ["data"] = link } : null;

    [Answers("requestOnExit")]
    JsonObject ConfirmExit() => new() { ["hasDialog"] = false };

    [Answers("requestDeviceId")]
    JsonNode GetDeviceId() => GetIds().deviceId;

    [Answers("requestInstallId")]
    JsonNode GetInstallId() => GetIds().installId;

    [Answers("fetchDeviceInfo", Event = "fetchDeviceInfoResultEvent")]
    JsonObject GetDeviceInfo()
    {
        ProfileData ids = GetIds();
        return new() { ["deviceID"] = ids.deviceId, ["installID"] = ids.installId };
    }

    /// <summary>Replaces the device ID and the install ID. The accounts are not affected.</summary>
    [Answers("requestClearDidAndIid")]
    JsonNode ReplaceIds()
    {
        ProfileData newIds = CreateIds(new());
        ChangeProfile(data => (data.deviceId, data.installId) = (newIds.deviceId, newIds.installId));
        return bool.TrueString;
    }

    /// <summary>Returns the IDs of this installation. If the IDs cannot be saved, they are only valid for this run.</summary>
    ProfileData GetIds()
    {
        if (Platform.Profile.Data is { deviceId: not "" } savedIds)
            return savedIds;
        try
        {
            return unsavedIds ?? Platform.Profile.Change(EnsureIds);
        }
        catch (Exception exception) when (exception is IOException or UnauthorizedAccessException)
        {
            LogUtils.W($"Cannot save the IDs of this installation: {exception.Message}");
            return unsavedIds = CreateIds(new());
        }
    }

    static ProfileData EnsureIds(ProfileData data) => data.deviceId == "" ? CreateIds(data) : data;

    static ProfileData CreateIds(ProfileData data)
    {
        data.deviceId = $"{RandomId.CreateNumber()}";
        data.installId = $"{RandomId.CreateNumber()}";
        return data;
    }

    [Answers("requestAppId")]
    JsonNode GetAppId() => Application.identifier;

    [Answers("getChannel", "getChannelOp", "requestDownloadSource")]
    JsonNode GetChannel() => "desktop";

    [Answers("getQSDKVersion")]
    JsonNode GetVersion() => MainSDK.Version;

    [Answers("isPCAndroidGameEnv")]
    JsonNode ReturnFalse() => false;

    /// <summary>
    /// Returns 1 if a network is available, otherwise 0. The result is cached for a second, because checking all network
    /// interfaces takes a millisecond and scripts may query it in every frame.
    /// </summary>
    [Answers("requestCurrentNetState")]
    JsonNode GetNetworkState()
    {
        if (lastNetworkCheck == 0 || Stopwatch.GetElapsedTime(lastNetworkCheck) > TimeSpan.FromSeconds(1))
            (hasNetwork, lastNetworkCheck) = (NetworkInterface.GetIsNetworkAvailable(), Stopwatch.GetTimestamp());
        return hasNetwork ? 1 : 0;
    }

    [Answers("requestSetLanguage")]
    void SetLanguage(JsonObject param) => ChangeProfile(data => data.language = DataUtils.GetString(param, "language"));

    [Answers("setDebug")]
    void SetDebug(JsonObject param) => ChangeProfile(data => data.debug = IsEnabled(param));

    [Answers("SdkIsDebugEnable")]
    JsonNode IsDebug() => Platform.Profile.Data.debug;

    [Answers("setRNDebugEnable")]
    void SetPagesDebug(JsonObject param) => ChangeProfile(data => data.pagesDebug = IsEnabled(param));

    [Answers("SdkIsRNDebugEnable")]
    JsonNode IsPagesDebug() => Platform.Profile.Data.pagesDebug;

    [Answers("setSandboxEnable")]
    void SetSandbox(JsonObject param) => ChangeProfile(data => data.sandbox = IsEnabled(param));

    [Answers("SdkIsSandboxEnable")]
    JsonNode IsSandbox() => Platform.Profile.Data.sandbox;

    [Answers("setZQVEnable")]
    void SetTestEnvironment(JsonObject param) => ChangeProfile(data => data.testEnvironment = IsEnabled(param));

    [Answers("SdkIsZQVEnable")]
    JsonNode IsTestEnvironment() => Platform.Profile.Data.testEnvironment;

    static bool IsEnabled(JsonObject param) => param["enable"]!.GetValue<bool>();
}
