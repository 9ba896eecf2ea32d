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
    JsonObject List(JsonObject param) => For(param, _ => new() { ["zoneList"] = Platform.Servers.Zones });

    [Answers(
        "requestRoleList",
        "requestRoleListWithTimeout",
        "requestRoleListWithExtraInfo",
        "requestRoleListWithTimeoutAndExtraInfo"
    )]
    JsonObject Roles(JsonObject param) => For(param, player => new() { ["roleList"] = RolesOf(player) });

    [Answers(
        "requestServerAndRole",
        "requestServerAndRoleWithTimeout",
        "requestServerAndRoleWithExtraInfo",
        "requestServerAndRoleWithTimeoutAndExtraInfo"
    )]
    JsonObject Both(JsonObject param) =>
        For(
            param,
            player =>
                new()
                {
                    ["serverAndRole"] = new JsonObject { ["zones"] = Platform.Servers.Zones, ["roles"] = RolesOf(player) },
                }
        );

    /// <summary>Returns the roles of a player. Roles without a user ID belong to all players.</summary>
    JsonArray RolesOf(string player)
    {
        JsonArray roles = Platform.Servers.Roles;
        roles.RemoveAll(role =>
            role is JsonObject && DataUtils.GetString(role, "userId") is not "" and var owner && owner != player
        );
        return roles;
    }

    JsonObject For(JsonObject param, Func<string, JsonObject> answer) =>
        Tokens.Check(Platform.Servers, DataUtils.GetString(param, "accessToken")) is { } player
            ? answer(player)
            : throw new Refusal(ErrorCode.RoleAccessTokenError, "The token is not valid or has expired.");
}
