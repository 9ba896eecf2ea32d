using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

// Other companies' services: values that can be set from afar, and which advertisement has brought the player.
public sealed partial class MainSDK
{
    /// <summary>The callback gets the link that has brought the player to the game.</summary>
    public void SdkRegisterAppsFlyer(Action<JsonNode?> linkCallback)
    {
        Listen("requestAppsFlyerDataResult", linkCallback, "OnAppsFlyerDeepLinkEvent:");
        UNBridge.Call("registerAppsFlyer");
    }

    /// <summary>Null when there is none.</summary>
    public string? SdkGetAppsFlyerUID() => AskTextOrNull("getAppsFlyerUID");

    public void SdkSendAnalyticsEvent(string eventName, JsonNode? eventParams) =>
        UNBridge.Call("sendAnalyticsEvent", new JsonObject { ["event"] = eventName, ["params"] = eventParams });

    public void SdkSetRemoteConfigDefaults(JsonObject defaultConfig) =>
        UNBridge.Call("setFirebaseRemoteConfigDefaults", new JsonObject { ["defaultConfig"] = defaultConfig });

    /// <summary>The value as text; null when there is none.</summary>
    /// <param name="type">String, Boolean, Double or Long.</param>
    public string? SdkGetRemoteConfig(string type, string key) =>
        AskTextOrNull($"getFirebaseRemoteConfig{type}ValueForKey", new JsonObject { ["key"] = key });
}
