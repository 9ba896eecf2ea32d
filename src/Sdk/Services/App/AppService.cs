using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using UNBridgeLib;

namespace QSDK;

/// <summary>Provides the IDs, settings and permissions of this application.</summary>
[ScriptApi]
public sealed partial class AppService : IAppService
{
    static readonly HashSet<string> languageSet =
    [
        .. typeof(Language).GetFields().Select(language => (string)language.GetValue(null)!),
    ];

    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;

    /// <summary>
    /// Raised with the link with which the player opened the game. Add the handlers before you call <see cref="Initialize"/>.
    /// </summary>
    public event RequestDeepLinkURLEventHandler? DeeplinkURLEvent;

    /// <summary>Never raised. <see cref="MonitorService.ReportLogByUsers"/> passes its result to a callback instead.</summary>
    public event ReportALogByUsersEventHandler? ReportLogEvent
    {
        add { }
        remove { }
    }

    public void Initialize()
    {
        GLog.LogInfo("Initialize", "AppService");
        qsdk.SdkRegisterAppService(OnDeeplinkURLCallback);
    }

    void OnDeeplinkURLCallback(JsonNode? data)
    {
        GLog.LogInfo("Handle OnDeeplinkDataCallback:" + Secrets.Redact(Json.Serialize(data)), "AppService");
        DeeplinkURLEvent?.Invoke(data?["data"] is { } link ? Json.ToText(link) : null);
    }

    public string DeviceID => qsdk.SdkGetDeviceId();
    public string InstalledID => qsdk.SdkGetInstallId();
    public string AppID => qsdk.SdkGetAppId();
    public string Channel => qsdk.SdkGetChannel();
    public string ChannelOp => qsdk.SdkGetChannelOp();
    public string DownloadSource => qsdk.SDKGetDownloadSource();
    public string QSDKNativeVersion => qsdk.SdkGetSDKVersion();

    public bool EnableDebugMode
    {
        get => qsdk.SdkIsDebugEnable();
        set => qsdk.SdksetDebug(value);
    }

    public bool EnableRNDebugMode
    {
        get => qsdk.SdkIsRNDebugEnable();
        set => qsdk.SdksetRnDebug(value);
    }

    public bool EnableSandboxMode
    {
        get => qsdk.SdkIsSandboxEnable();
        set => qsdk.SdksetSandboxEnable(value);
    }

    /// <summary>Gets or sets whether the game uses the test environment that <see cref="ZQVHeader"/> names.</summary>
    public bool EnableZQVMode
    {
        get => qsdk.SdkIsZQVEnable();
        set => qsdk.SdksetZQVEnable(value, ZQVHeader);
    }

    public string ZQVHeader { get; set; } = "prod";

    public void updateConfiguration(Dictionary<string, object?> extraParams) => qsdk.SDKUpdateConfig(extraParams);

    public bool IsPCAndroidGameEnv() => qsdk.IsPCAndroidGameEnv();

    /// <summary>
    /// Sets the language of bulletins for this and later runs. The language must be one of the codes in <see cref="Language"/>.
    /// </summary>
    public void SetLanguage(string language)
    {
        if (!languageSet.Contains(language))
        {
            GLog.LogError($"Internationalization not support language:{language}");
            return;
        }
        qsdk.SdkChangeLanguage(language);
        GLog.LogInfo($"Internationalization SetLanguage to {language}");
    }

    /// <param name="timeout">The timeout in milliseconds.</param>
    public void FetchDeviceInfo(int timeout, RequestDeviceInfoCallback? callback)
    {
        GLog.LogInfo($"FetchDeviceInfo timeout:{timeout}");
        if (callback is not null)
            qsdk.SdkFetchDeviceInfo(timeout, data => OnDeviceInfo(data, callback));
    }

    static void OnDeviceInfo(JsonNode? data, RequestDeviceInfoCallback callback)
    {
        GLog.LogInfo("onRequestDeviceInfocallback:" + Secrets.Redact(Json.Serialize(data)));
        Result result = InnerTools.ConvertJsonToResult(data) ?? new(ErrorCode.SystemUnknownError);
        if (result.IsSuccess)
            callback(result, DataUtils.GetString(data!, "deviceID"), DataUtils.GetString(data!, "installID"));
        else
            callback(result, null, null);
    }

    /// <summary>
    /// Calls the handler once with the device ID and the install ID: immediately if they are available, otherwise as soon as they
    /// are.
    /// </summary>
    public void RegisterDeviceInfoUpdateHandler(RequestDeviceInfoUpdateEventHandler? handler)
    {
        GLog.LogInfo("RegisterDeviceInfoUpdateHandler");
        if (handler is null)
            return;
        var (deviceId, installId) = (DeviceID, InstalledID);
        if (deviceId != "" && installId != "")
        {
            GLog.LogInfo("RegisterDeviceInfoUpdateHandler from local");
            handler(deviceId, installId);
            return;
        }
        qsdk.SdkAwaitDeviceInfo(data =>
        {
            GLog.LogInfo("onDeviceInfoUpdateEventHandler:" + Secrets.Redact(Json.Serialize(data)));
            handler(Json.ToText(data?["deviceID"]), Json.ToText(data?["installID"]));
        });
        GLog.LogInfo("RegisterDeviceInfoUpdateHandler from server");
    }

    /// <summary>Replaces the device ID and the install ID. Returns false if this failed.</summary>
    public bool ClearDeviceIdAndInstallId() => qsdk.SdkClearDeviceIdAndInstallId();
}
