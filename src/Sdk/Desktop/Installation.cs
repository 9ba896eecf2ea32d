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
    ProfileData? unstored;
    bool hasNetwork;
    long lastLook;

    [Answers("requestSDKInit")]
    JsonObject Start() => Ok;

    /// <summary>Accepts registrations that need no action on a desktop.</summary>
    [Answers("registerWebView", "registerCrash", "registerFriendChainModule", "qsdkRequestTrackingAuthorization")]
    void Ignore() { }

    /// <summary>Accepts settings that the game sends at every start. They are not used on a desktop.</summary>
    [Answers("setConfigurationDictionary", "setGameInfo", "requestSetDebugMode", "requestRecyclePing")]
    void Take() { }

    [Answers("registerAppService", Event = "requestDeepLinkURLResult")]
    JsonObject? TellStartLink() => Platform.StartLink is { } link ? new() { ["data"] = link } : null;

    [Answers("requestOnExit")]
    JsonObject AskBeforeExit() => new() { ["hasDialog"] = false };

    [Answers("requestDeviceId")]
    JsonNode DeviceId() => Ids().deviceId;

    [Answers("requestInstallId")]
    JsonNode InstallId() => Ids().installId;

    [Answers("fetchDeviceInfo", Event = "fetchDeviceInfoResultEvent")]
    JsonObject FetchIds()
    {
        ProfileData ids = Ids();
        return new() { ["deviceID"] = ids.deviceId, ["installID"] = ids.installId };
    }

    /// <summary>Replaces the device ID and the install ID. The accounts are not affected.</summary>
    [Answers("requestClearDidAndIid")]
    JsonNode ClearIds()
    {
        ProfileData made = MakeIds(new());
        Remember(data => (data.deviceId, data.installId) = (made.deviceId, made.installId));
        return bool.TrueString;
    }

    /// <summary>Returns the IDs of this installation. If they cannot be saved, they are valid for this run.</summary>
    ProfileData Ids()
    {
        if (Platform.Profile.Data is { deviceId: not "" } known)
            return known;
        try
        {
            return unstored ?? Platform.Profile.Change(EnsureIds);
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            LogUtils.W($"Cannot save the IDs of this installation: {fault.Message}");
            return unstored = MakeIds(new());
        }
    }

    static ProfileData EnsureIds(ProfileData data) => data.deviceId == "" ? MakeIds(data) : data;

    static ProfileData MakeIds(ProfileData data)
    {
        data.deviceId = $"{RandomId.Number()}";
        data.installId = $"{RandomId.Number()}";
        return data;
    }

    [Answers("requestAppId")]
    JsonNode AppId() => Application.identifier;

    [Answers("getChannel", "getChannelOp", "requestDownloadSource")]
    JsonNode Channel() => "desktop";

    [Answers("getQSDKVersion")]
    JsonNode Version() => MainSDK.Version;

    [Answers("isPCAndroidGameEnv")]
    JsonNode No() => false;

    /// <summary>
    /// Returns 1 if a network is available, otherwise 0. The result is cached for a second, because checking all network
    /// interfaces takes a millisecond and scripts may query it in every frame.
    /// </summary>
    [Answers("requestCurrentNetState")]
    JsonNode NetState()
    {
        if (lastLook == 0 || Stopwatch.GetElapsedTime(lastLook) > TimeSpan.FromSeconds(1))
            (hasNetwork, lastLook) = (NetworkInterface.GetIsNetworkAvailable(), Stopwatch.GetTimestamp());
        return hasNetwork ? 1 : 0;
    }

    [Answers("requestSetLanguage")]
    void SetLanguage(JsonObject param) => Remember(data => data.language = DataUtils.GetString(param, "language"));

    [Answers("setDebug")]
    void SetDebug(JsonObject param) => Remember(data => data.debug = IsOn(param));

    [Answers("SdkIsDebugEnable")]
    JsonNode IsDebug() => Platform.Profile.Data.debug;

    [Answers("setRNDebugEnable")]
    void SetPagesDebug(JsonObject param) => Remember(data => data.pagesDebug = IsOn(param));

    [Answers("SdkIsRNDebugEnable")]
    JsonNode IsPagesDebug() => Platform.Profile.Data.pagesDebug;

    [Answers("setSandboxEnable")]
    void SetSandbox(JsonObject param) => Remember(data => data.sandbox = IsOn(param));

    [Answers("SdkIsSandboxEnable")]
    JsonNode IsSandbox() => Platform.Profile.Data.sandbox;

    [Answers("setZQVEnable")]
    void SetTestEnvironment(JsonObject param) => Remember(data => data.testEnvironment = IsOn(param));

    [Answers("SdkIsZQVEnable")]
    JsonNode IsTestEnvironment() => Platform.Profile.Data.testEnvironment;

    static bool IsOn(JsonObject param) => param["enable"]!.GetValue<bool>();
}
