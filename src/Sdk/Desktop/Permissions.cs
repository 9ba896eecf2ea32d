using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Permissions))]

namespace Sdk.Desktop;

/// <summary>A desktop asks nobody for permissions: all are given, except those that the game itself has switched off.</summary>
[Raises("privacyResult")]
sealed class Permissions : PlatformService
{
    [Answers("requestPermission", Event = "requestPermissionsResult")]
    JsonObject Request(JsonObject param)
    {
        var names = param["permissions"]!.AsArray();
        _ = Platform.Raise("privacyResult", new() { ["isNeedVerify"] = false, ["verifyResult"] = true });
        return new()
        {
            ["isAllGranted"] = true,
            ["permissions"] = names.DeepClone(),
            ["grantResults"] = new JsonArray([.. names.Select(_ => (JsonNode)(int)PermissionCode.AlwaysAllow)]),
        };
    }

    /// <summary>As text, by the numbers of the permissions: 1 for those that are given.</summary>
    [Answers("getAllPermissionsStates")]
    JsonNode States()
    {
        var refused = Platform.Profile.Data.refusedPermissions;
        return Json.Write(
            new JsonObject(
                Enum.GetValues<QSDKPermissionTypeKey>()
                    .Select(key => KeyValuePair.Create($"{(int)key}", (JsonNode?)(refused.Contains((int)key) ? 0 : 1)))
            )
        );
    }

    [Answers("changePermissionState")]
    void Change(JsonObject param) =>
        Remember(data =>
        {
            int permission = DataUtils.GetInt(param, "permission");
            data.refusedPermissions.Remove(permission);
            if (!param["newState"]!.GetValue<bool>())
                data.refusedPermissions.Add(permission);
        });
}
