using System.Globalization;
using System.Text.Json.Nodes;
using QMSDK;

namespace QSDK;

// The permissions that the player has granted to the game.
public sealed partial class AppService : IRequestPermissionCallback
{
    /// <summary>The callbacks of the pending requests, in the order of the requests.</summary>
    readonly Queue<RequestPermissionDelegate?> permissionDelegate = [];

    public Dictionary<QSDKPermissionTypeKey, bool> RequestAllPermissionsStates()
    {
        GLog.LogInfo("RequestAllPermissionsStates");
        return qsdk.SdkGetAllPermissionsStates()
            .ToDictionary(
                state => (QSDKPermissionTypeKey)int.Parse(state.Key, CultureInfo.InvariantCulture),
                state => state.Value != 0
            );
    }

    public void changePermissionStates(QSDKPermissionTypeKey key, bool newState) =>
        qsdk.SdkChangePermissionState((int)key, newState);

    /// <param name="extraJsonData">
    /// Information about the game as JSON, which is sent to the publisher before the request, or null.
    /// </param>
    public void RequestPermission(List<string> permissions, RequestPermissionDelegate? callback, string? extraJsonData = null)
    {
        if (extraJsonData is not null)
            qsdk.SDKSetGameInfo(JsonNode.Parse(extraJsonData));
        permissionDelegate.Enqueue(callback);
        qsdk.SDKRequestPermission(permissions, this);
    }

    void IRequestPermissionCallback.OnPermissionResult(PermissionRequestResult result)
    {
        if (!permissionDelegate.TryDequeue(out var callback))
            return;
        var info = new PermissionInfo { IsAllGranted = result.isAllGranted };
        foreach (var (permission, granted) in (result.permissions ?? []).Zip(result.grantResults ?? []))
            if (permission is not null)
                info.GrantResults[permission] = (PermissionCode)granted;
        callback?.Invoke(result.ConvertToResult(), info);
    }

    void IRequestPermissionCallback.onPrivacyResult(PrivacyResult result) { }
}
