using System.Text.Json.Nodes;
using Engine;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Partners))]

namespace Sdk.Desktop;

/// <summary>
/// Replaces services of other companies, which are not available on a desktop. Remote configuration returns the defaults of the
/// game. Advertising attribution and network diagnosis return no data.
/// </summary>
[Raises("requestAppsFlyerDataResult")]
sealed class Partners : PlatformService
{
    JsonObject defaults = [];

    [Answers(
        "registerFirebase",
        "registerAppsFlyer",
        "registerTrellan",
        "startUDPSceneTest",
        "endUDPSceneTest",
        "setExtraParams"
    )]
    void Ignore() { }

    [Answers("setFirebaseRemoteConfigDefaults")]
    void SetDefaults(JsonObject param) => defaults = param["defaultConfig"]!.DeepClone().AsObject();

    [Answers(
        "getFirebaseRemoteConfigStringValueForKey",
        "getFirebaseRemoteConfigBooleanValueForKey",
        "getFirebaseRemoteConfigDoubleValueForKey",
        "getFirebaseRemoteConfigLongValueForKey"
    )]
    JsonNode? GetValue(JsonObject param) => defaults[DataUtils.GetString(param, "key")]?.DeepClone();

    [Answers("getAppsFlyerUID")]
    JsonNode GetAppsFlyerId() => "";
}
