using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Zones))]

namespace Sdk.Desktop;

/// <summary>
/// Provides the zones, servers and roles from the file that is shared with the game servers. Requests must contain the token of
/// the player's login.
/// </summary>
sealed class Zones : PlatformService
{
    [Answers(
        "requestZoneList",
        "requestZoneListWithTimeout",
        "requestZoneListWithExtraInfo",
        "requestZoneListWithTimeoutAndExtraInfo"
    )]
    JsonObject GetZones(JsonObject param) => AnswerIfLoggedIn(param, _ => new() { ["zoneList"] = Platform.Servers.Zones });

    [Answers(
        "requestRoleList",
        "requestRoleListWithTimeout",
        "requestRoleListWithExtraInfo",
        "requestRoleListWithTimeoutAndExtraInfo"
    )]
    JsonObject GetRoles(JsonObject param) => AnswerIfLoggedIn(param, userId => new() { ["roleList"] = GetPlayerRoles(userId) });

    [Answers(
        "requestServerAndRole",
        "requestServerAndRoleWithTimeout",
        "requestServerAndRoleWithExtraInfo",
        "requestServerAndRoleWithTimeoutAndExtraInfo"
    )]
    JsonObject GetZonesAndRoles(JsonObject param) =>
        AnswerIfLoggedIn(
            param,
            userId =>
                new()
                {
                    ["serverAndRole"] = new JsonObject { ["zones"] = Platform.Servers.Zones, ["roles"] = GetPlayerRoles(userId) },
                }
        );

    /// <summary>Returns the roles of a player. Roles without a user ID belong to all players.</summary>
    JsonArray GetPlayerRoles(string userId)
    {
        JsonArray roles = Platform.Servers.Roles;
        roles.RemoveAll(role =>
            role is JsonObject && DataUtils.GetString(role, "userId") is not "" and var owner && owner != userId
        );
        return roles;
    }

    JsonObject AnswerIfLoggedIn(JsonObject param, Func<string, JsonObject> createAnswer) =>
        LoginTokens.GetUserId(Platform.Servers, DataUtils.GetString(param, "accessToken")) is { } userId
            ? createAnswer(userId)
            : throw new RequestException(ErrorCode.RoleAccessTokenError, "The token is not valid or has expired.");
}
