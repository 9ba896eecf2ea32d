using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.PlayerLocation))]

namespace Sdk.Desktop;

/// <summary>Provides the player's location from the setting "location.place", because a desktop cannot determine it.</summary>
sealed class PlayerLocation : PlatformService
{
    static JsonObject? ConfiguredLocation =>
        Settings.Get<QMLocationModel?>("location.place", null) is { } location
            ? JsonNode.Parse(JsonUtility.ToJson(location))!.AsObject()
            : null;

    [Answers("registerLocation")]
    void Ignore() { }

    /// <summary>
    /// Returns the location as JSON text, or null if it is unknown or the game has no permission to access it.
    /// </summary>
    [Answers("requestGetLocation")]
    JsonNode? GetLast() => IsPermitted(Platform) && ConfiguredLocation is { } location ? Json.Serialize(location) : null;

    [Answers("requestGetLocationByIp")]
    JsonObject FindByIp() => ConfiguredLocation ?? throw CreateUnknownError(ErrorCode.LocationGetIPFail);

    [Answers("requestAndUpdateCurrentLocation")]
    JsonObject Find() => Find(Platform, ErrorCode.LocationLocateFail);

    /// <param name="errorCode">The error code for a missing setting.</param>
    internal static JsonObject Find(DesktopPlatform platform, int errorCode) =>
        IsPermitted(platform)
            ? ConfiguredLocation ?? throw CreateUnknownError(errorCode)
            : throw new RequestException(
                ErrorCode.LocationNoLocationPermission,
                "The game has no permission to access the location."
            );

    static bool IsPermitted(DesktopPlatform platform) =>
        !platform.Profile.Data.refusedPermissions.Contains((int)QSDKPermissionTypeKey.QSDKPermissionTypeKeyLocation);

    static RequestException CreateUnknownError(int code) =>
        new(code, "The location is not available: the setting location.place is missing.");
}
