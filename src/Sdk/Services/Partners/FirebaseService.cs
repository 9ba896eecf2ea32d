using System.Globalization;
using System.Text.Json.Nodes;
using Engine;
using QMSDK;

namespace QSDK;

[ScriptApi(WithoutMembers = true)]
public interface IFirebaseService : IService
{
    void Initialize();
    void SendAnalyticsEvent(string? eventName, string? jsonParams);
    void SetRemoteConfigDefaults(Dictionary<string, object?>? defaultConfig);
    string? GetRemoteConfigString(string key);
    bool GetRemoteConfigBoolean(string key);
    double GetRemoteConfigDouble(string key);
    long GetRemoteConfigLong(string key);
}

/// <summary>Provides access to remote configuration and analytics. Scripts call <c>Firebase.get_Service()</c>.</summary>
[ScriptApi]
public static class Firebase
{
    public static IFirebaseService? Service => ServiceProvider.Instance.GetService(ServiceType.Firebase, "") as IFirebaseService;
}

/// <summary>
/// Returns values that the publisher can change remotely, and sends events to the publisher's analytics. If the publisher has not
/// set a value, and always on a desktop, the game's default is returned.
/// </summary>
[ScriptApi]
public sealed class FirebaseService : IFirebaseService
{
    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;

    public FirebaseService() => Initialize();

    public void Initialize()
    {
        GLog.LogInfo("Initialize", "Firebase");
        qsdk.SdkRegister("Firebase");
    }

    public void SendAnalyticsEvent(string? eventName, string? jsonParams)
    {
        if (string.IsNullOrEmpty(eventName) || string.IsNullOrEmpty(jsonParams))
            GLog.LogError("customEvent or jsonParams is null in SendAnalyticsEvent.");
        else
            qsdk.SdkSendAnalyticsEvent(eventName, JsonNode.Parse(jsonParams));
    }

    /// <summary>Sets the default values. They are converted to text; null means that there is no default.</summary>
    public void SetRemoteConfigDefaults(Dictionary<string, object?>? defaultConfig)
    {
        GLog.LogDebug("setFirebaseRemoteConfigDefaults");
        var values = new JsonObject();
        foreach (var (key, value) in defaultConfig ?? [])
            values[key] = value is null ? null : Convert.ToString(value, CultureInfo.InvariantCulture);
        qsdk.SdkSetRemoteConfigDefaults(values);
    }

    /// <summary>Returns a value, or null if it does not exist.</summary>
    public string? GetRemoteConfigString(string key) => qsdk.SdkGetRemoteConfig("String", key);

    public bool GetRemoteConfigBoolean(string key) => qsdk.SdkGetRemoteConfig("Boolean", key) is { } text && bool.Parse(text);

    public double GetRemoteConfigDouble(string key) =>
        qsdk.SdkGetRemoteConfig("Double", key) is { } text ? double.Parse(text, CultureInfo.InvariantCulture) : 0.0;

    public long GetRemoteConfigLong(string key) =>
        qsdk.SdkGetRemoteConfig("Long", key) is { } text ? long.Parse(text, CultureInfo.InvariantCulture) : 0;
}
