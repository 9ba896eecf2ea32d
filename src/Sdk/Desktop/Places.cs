using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Places))]

namespace Sdk.Desktop;

/// <summary>A desktop does not know where it is: the player is where the setting "location.place" says.</summary>
sealed class Places : PlatformService
{
    internal static JsonObject? Own =>
        Settings.Get<QMLocationModel?>("location.place", null) is { } place
            ? JsonNode.Parse(JsonUtility.ToJson(place))!.AsObject()
            : null;

    [Answers("registerLocation")]
    void Ignore() { }

    /// <summary>As text.</summary>
    [Answers("requestGetLocation")]
    JsonNode? Last() => Own is { } place ? Json.Write(place) : null;

    [Answers("requestGetLocationByIp")]
    JsonObject FindByAddress() => Own ?? throw Unknown(ErrorCode.LocationGetIPFail);

    [Answers("requestAndUpdateCurrentLocation")]
    JsonObject Find() => Own ?? throw Unknown(ErrorCode.LocationLocateFail);

    internal static Refusal Unknown(int code) => new(code, "Where the player is stands in no setting.");
}
