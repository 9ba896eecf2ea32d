using Engine;

namespace QSDK;

/// <summary>Provides the IDs, settings and permissions of this application.</summary>
[ScriptApi(WithoutMembers = true)]
public interface IAppService : IService
{
    void Initialize();
    void updateConfiguration(Dictionary<string, object?> extraParams);
    string DeviceID { get; }
    void FetchDeviceInfo(int timeout, RequestDeviceInfoCallback? callback);
    void RegisterDeviceInfoUpdateHandler(RequestDeviceInfoUpdateEventHandler? handler);
    string InstalledID { get; }
    string AppID { get; }
    string DownloadSource { get; }
    string ChannelOp { get; }
    Dictionary<QSDKPermissionTypeKey, bool> RequestAllPermissionsStates();
    void changePermissionStates(QSDKPermissionTypeKey key, bool newState);
    string Channel { get; }
    bool EnableDebugMode { get; set; }
    bool EnableRNDebugMode { get; set; }
    string ZQVHeader { get; set; }
    bool EnableZQVMode { get; set; }
    bool EnableSandboxMode { get; set; }
    string QSDKNativeVersion { get; }
    event RequestDeepLinkURLEventHandler? DeeplinkURLEvent;
    void SetLanguage(string language);
    bool IsPCAndroidGameEnv();
    void RequestPermission(List<string> permissions, RequestPermissionDelegate? callback, string? extraJsonData);
}

/// <summary>Provides access to the application service. Scripts call <c>App.get_Service()</c>.</summary>
[ScriptApi]
public static class App
{
    public static IAppService? Service => ServiceProvider.Instance.GetService(ServiceType.App, "") as IAppService;
}

public delegate void RequestPermissionDelegate(Result result, PermissionInfo permissionInfo);

public delegate void RequestDeviceInfoCallback(Result result, string? did, string? iid);

public delegate void RequestDeviceInfoUpdateEventHandler(string did, string iid);

public delegate void RequestDeepLinkURLEventHandler(string? deeLinkUrl);

public delegate void ReportALogByUsersEventHandler(bool isSuccess, int fileCount);
