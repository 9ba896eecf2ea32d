using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Whereabouts))]

namespace Sdk.Desktop;

/// <summary>Provides the player's location from the setting "location.place", because a desktop cannot determine it.</summary>
sealed class Whereabouts : PlatformService
{
    static JsonObject? Own =>
        Settings.Get<QMLocationModel?>("location.place", null) is { } place
            ? JsonNode.Parse(JsonUtility.ToJson(place))!.AsObject()
            : null;

    [Answers("registerLocation")]
    void Ignore() { }

    /// <summary>Returns the location as JSON text, or null if it is unknown.</summary>
    [Answers("requestGetLocation")]
    JsonNode? Last() => MayBeKnown(Platform) && Own is { } place ? Json.Write(place) : null;

    [Answers("requestGetLocationByIp")]
    JsonObject FindByAddress() => Own ?? throw Unknown(ErrorCode.LocationGetIPFail);

    [Answers("requestAndUpdateCurrentLocation")]
    JsonObject Find() => Find(Platform, ErrorCode.LocationLocateFail);

    /// <param name="unknown">The error code for a missing setting.</param>
    internal static JsonObject Find(DesktopPlatform platform, int unknown) =>
        MayBeKnown(platform)
            ? Own ?? throw Unknown(unknown)
            : throw new Refusal(ErrorCode.LocationNoLocationPermission, "The game has no permission to access the location.");

    static bool MayBeKnown(DesktopPlatform platform) =>
        !platform.Profile.Data.refusedPermissions.Contains((int)QSDKPermissionTypeKey.QSDKPermissionTypeKeyLocation);

    static Refusal Unknown(int code) => new(code, "The location is not available: the setting location.place is missing.");
}
