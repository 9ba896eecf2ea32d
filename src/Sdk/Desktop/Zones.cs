using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Zones))]

namespace Sdk.Desktop;

/// <summary>Where one can play, as it stands in the file that the game servers share. A player shows the token of his login.</summary>
sealed class Zones : PlatformService
{
    [Answers(
        "requestZoneList",
        "requestZoneListWithTimeout",
        "requestZoneListWithExtraInfo",
        "requestZoneListWithTimeoutAndExtraInfo"
    )]
    JsonObject List(JsonObject param) => For(param, new() { ["zoneList"] = Platform.Servers.Zones });

    [Answers(
        "requestRoleList",
        "requestRoleListWithTimeout",
        "requestRoleListWithExtraInfo",
        "requestRoleListWithTimeoutAndExtraInfo"
    )]
    JsonObject Roles(JsonObject param) => For(param, new() { ["roleList"] = Platform.Servers.Roles });

    [Answers(
        "requestServerAndRole",
        "requestServerAndRoleWithTimeout",
        "requestServerAndRoleWithExtraInfo",
        "requestServerAndRoleWithTimeoutAndExtraInfo"
    )]
    JsonObject Both(JsonObject param) =>
        For(
            param,
            new()
            {
                ["serverAndRole"] = new JsonObject { ["zones"] = Platform.Servers.Zones, ["roles"] = Platform.Servers.Roles },
            }
        );

    JsonObject For(JsonObject param, JsonObject answer) =>
        Tokens.Check(Platform.Servers, DataUtils.GetString(param, "accessToken")) is not null
            ? answer
            : throw new Refusal(ErrorCode.RoleAccessTokenError, "The token is not or no longer good.");
}
