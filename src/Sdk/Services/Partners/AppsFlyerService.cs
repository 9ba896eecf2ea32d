using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using UNBridgeLib;

namespace QSDK;

/// <summary>Receives the values "link" and "deep_link_value", if they are known.</summary>
public delegate void AppsFlyerDeepLinkEventHandler(Dictionary<string, string> data);

[ScriptApi(WithoutMembers = true)]
public interface IAppsFlyerService : IService
{
    event AppsFlyerDeepLinkEventHandler? AppsFlyerDataEvent;
    void Initialize();
    string? GetAppsFlyerUID();
}

/// <summary>Provides access to the advertising attribution. Scripts call <c>AppsFlyer.get_Service()</c>.</summary>
[ScriptApi]
public static class AppsFlyer
{
    public static IAppsFlyerService? Service =>
        ServiceProvider.Instance.GetService(ServiceType.AppsFlyer, "") as IAppsFlyerService;
}

/// <summary>Reports which link or advertisement led the player to the game. On a desktop, this is always unknown.</summary>
[ScriptApi]
public sealed class AppsFlyerService : IAppsFlyerService
{
    const string Tag = "AppsFlyer";

    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;

    public event AppsFlyerDeepLinkEventHandler? AppsFlyerDataEvent;

    public void Initialize()
    {
        GLog.LogInfo("Initialize", Tag);
        qsdk.SdkRegisterAppsFlyer(OnAppsFlyerDeepLinkEvent);
    }

    /// <summary>Returns the attribution ID of this installation. On a desktop, it is empty.</summary>
    public string? GetAppsFlyerUID()
    {
        GLog.LogInfo("Get AppsFlyer UID", Tag);
        return qsdk.SdkGetAppsFlyerUID();
    }

    void OnAppsFlyerDeepLinkEvent(JsonNode? data)
    {
        if (AppsFlyerDataEvent is not { } handlers)
        {
            GLog.LogInfo("DeepLinkEventHandler is null", Tag);
            return;
        }
        GLog.LogInfo("Handle DeepLinkEventHandler:" + Secrets.Redact(Json.Serialize(data)), Tag);
        var values = new Dictionary<string, string>();
        foreach (string key in new[] { "link", "deep_link_value" })
            if (data?["data"]?[key] is { } value)
                values[key] = Json.ToText(value);
        handlers(values);
    }
}
