using Engine;

namespace QSDK;

public enum QSDKPermissionTypeKey
{
    QSDKPermissionTypeKeyCamera = 1,
    QSDKPermissionTypeKeyPhotoLibrary = 2,
    QSDKPermissionTypeKeyPhotoLibraryAdd = 3,
    QSDKPermissionTypeKeyMicrophone = 4,
    QSDKPermissionTypeKeyUserTracking = 5,
    QSDKPermissionTypeKeyLocation = 6,
    QSDKPermissionTypeKeyContacts = 7,
    QSDKPermissionTypeKeyPhone = 8,
    QSDKPermissionTypeKeySMS = 9,
    QSDKPermissionTypeKeyStorage = 10,
}

public enum PermissionCode
{
    AlwaysAllow = 0,
    Deny = -1,
    DenyWithoutPromp = -2,
}

/// <summary>The player's decisions about the requested permissions, by permission name.</summary>
[ScriptApi]
public sealed class PermissionInfo
{
    public bool IsAllGranted;
    public Dictionary<string, PermissionCode> GrantResults = [];
}
