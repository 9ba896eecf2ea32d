using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

// Services of other companies: remote configuration, and the attribution of players to advertisements.
public sealed partial class MainSDK
{
    /// <summary>Registers a callback for the link that led the player to the game.</summary>
    public void SdkRegisterAppsFlyer(Action<JsonNode?> linkCallback)
    {
        Listen("requestAppsFlyerDataResult", linkCallback, "OnAppsFlyerDeepLinkEvent:");
        UNBridge.Call("registerAppsFlyer");
    }

    /// <summary>Returns the attribution ID of this installation. On a desktop, it is empty.</summary>
    public string? SdkGetAppsFlyerUID() => QueryTextOrNull("getAppsFlyerUID");

    public void SdkSendAnalyticsEvent(string eventName, JsonNode? eventParams) =>
        UNBridge.Call("sendAnalyticsEvent", new JsonObject { ["event"] = eventName, ["params"] = eventParams });

    public void SdkSetRemoteConfigDefaults(JsonObject defaultConfig) =>
        UNBridge.Call("setFirebaseRemoteConfigDefaults", new JsonObject { ["defaultConfig"] = defaultConfig });

    /// <summary>Returns a remote configuration value as text, or null if it does not exist.</summary>
    /// <param name="type">The type of the value: String, Boolean, Double or Long.</param>
    public string? SdkGetRemoteConfig(string type, string key) =>
        QueryTextOrNull($"getFirebaseRemoteConfig{type}ValueForKey", new JsonObject { ["key"] = key });
}
