using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Whereabouts))]

namespace Sdk.Desktop;

/// <summary>A desktop does not know where it is: the player is where the setting "location.place" says.</summary>
sealed class Whereabouts : PlatformService
{
    static JsonObject? Own =>
        Settings.Get<QMLocationModel?>("location.place", null) is { } place
            ? JsonNode.Parse(JsonUtility.ToJson(place))!.AsObject()
            : null;

    [Answers("registerLocation")]
    void Ignore() { }

    /// <summary>As text.</summary>
    [Answers("requestGetLocation")]
    JsonNode? Last() => MayBeKnown(Platform) && Own is { } place ? Json.Write(place) : null;

    [Answers("requestGetLocationByIp")]
    JsonObject FindByAddress() => Own ?? throw Unknown(ErrorCode.LocationGetIPFail);

    [Answers("requestAndUpdateCurrentLocation")]
    JsonObject Find() => Find(Platform, ErrorCode.LocationLocateFail);

    /// <param name="unknown">The code for a player of whom no setting says where he is.</param>
    internal static JsonObject Find(DesktopPlatform platform, int unknown) =>
        MayBeKnown(platform)
            ? Own ?? throw Unknown(unknown)
            : throw new Refusal(ErrorCode.LocationNoLocationPermission, "The game may not know where the player is.");

    static bool MayBeKnown(DesktopPlatform platform) =>
        !platform.Profile.Data.refusedPermissions.Contains((int)QSDKPermissionTypeKey.QSDKPermissionTypeKeyLocation);

    static Refusal Unknown(int code) => new(code, "Where the player is stands in no setting.");
}
