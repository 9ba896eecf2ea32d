using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Permissions))]

namespace Sdk.Desktop;

/// <summary>Grants all permissions, because desktops do not ask the player. The game can disable permissions itself.</summary>
[Raises("privacyResult")]
sealed class Permissions : PlatformService
{
    /// <summary>
    /// The permissions by name. Games request permissions by name, possibly with a prefix, but change them by number.
    /// </summary>
    static readonly Dictionary<string, QSDKPermissionTypeKey> permissionsByName = new(StringComparer.OrdinalIgnoreCase)
    {
        ["CAMERA"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyCamera,
        ["PHOTO_LIBRARY"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyPhotoLibrary,
        ["READ_MEDIA_IMAGES"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyPhotoLibrary,
        ["PHOTO_LIBRARY_ADD"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyPhotoLibraryAdd,
        ["MICROPHONE"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyMicrophone,
        ["RECORD_AUDIO"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyMicrophone,
        ["USER_TRACKING"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyUserTracking,
        ["AD_ID"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyUserTracking,
        ["LOCATION"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyLocation,
        ["ACCESS_FINE_LOCATION"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyLocation,
        ["ACCESS_COARSE_LOCATION"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyLocation,
        ["CONTACTS"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyContacts,
        ["READ_CONTACTS"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyContacts,
        ["WRITE_CONTACTS"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyContacts,
        ["PHONE"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyPhone,
        ["READ_PHONE_STATE"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyPhone,
        ["CALL_PHONE"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyPhone,
        ["SMS"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeySMS,
        ["READ_SMS"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeySMS,
        ["SEND_SMS"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeySMS,
        ["RECEIVE_SMS"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeySMS,
        ["STORAGE"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyStorage,
        ["READ_EXTERNAL_STORAGE"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyStorage,
        ["WRITE_EXTERNAL_STORAGE"] = QSDKPermissionTypeKey.QSDKPermissionTypeKeyStorage,
    };

    /// <summary>Grants all requested permissions, including those that the game has disabled.</summary>
    [Answers("requestPermission", Event = "requestPermissionsResult")]
    JsonObject Request(JsonObject param)
    {
        JsonArray names = param["permissions"]!.AsArray();
        int[] permissions = [.. names.Select(name => (int)permissionsByName.GetValueOrDefault(Json.ToText(name).Split('.')[^1]))];
        if (Platform.Profile.Data.refusedPermissions.Intersect(permissions).Any())
            ChangeProfile(data => data.refusedPermissions.RemoveAll(permissions.Contains));
        _ = Platform.Raise("privacyResult", new() { ["isNeedVerify"] = false, ["verifyResult"] = true });
        return new()
        {
            ["isAllGranted"] = true,
            ["permissions"] = names.DeepClone(),
            ["grantResults"] = new JsonArray([.. names.Select(_ => (JsonNode)(int)PermissionCode.AlwaysAllow)]),
        };
    }

    /// <summary>
    /// Returns the state of each permission as JSON text, by the permission's number: 1 if it is granted, otherwise 0.
    /// </summary>
    [Answers("getAllPermissionsStates")]
    JsonNode GetStates()
    {
        var disabledPermissions = Platform.Profile.Data.refusedPermissions;
        return Json.Serialize(
            new JsonObject(
                Enum.GetValues<QSDKPermissionTypeKey>()
                    .Select(key =>
                        KeyValuePair.Create($"{(int)key}", (JsonNode?)(disabledPermissions.Contains((int)key) ? 0 : 1))
                    )
            )
        );
    }

    [Answers("changePermissionState")]
    void ChangePermission(JsonObject param)
    {
        int permission = DataUtils.GetInt(param, "permission");
        bool isGranted = param["newState"]!.GetValue<bool>();
        ChangeProfile(data =>
        {
            data.refusedPermissions.Remove(permission);
            if (!isGranted)
                data.refusedPermissions.Add(permission);
        });
    }
}
