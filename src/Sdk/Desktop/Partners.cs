using System.Text.Json.Nodes;
using Engine;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Partners))]

namespace Sdk.Desktop;

/// <summary>
/// In the place of other companies' services, which a desktop does not have: values from afar are the defaults that the game has set,
/// nobody came by an advertisement, and the line is not measured.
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
    void Drop() { }

    [Answers("setFirebaseRemoteConfigDefaults")]
    void SetDefaults(JsonObject param) => defaults = param["defaultConfig"]!.DeepClone().AsObject();

    [Answers(
        "getFirebaseRemoteConfigStringValueForKey",
        "getFirebaseRemoteConfigBooleanValueForKey",
        "getFirebaseRemoteConfigDoubleValueForKey",
        "getFirebaseRemoteConfigLongValueForKey"
    )]
    JsonNode? Value(JsonObject param) => defaults[DataUtils.GetString(param, "key")]?.DeepClone();

    [Answers("getAppsFlyerUID")]
    JsonNode AppsFlyerId() => "";
}
