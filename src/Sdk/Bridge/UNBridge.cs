using System.Text.Json.Nodes;
using Engine;

namespace UNBridgeLib;

/// <summary>
/// The connection to the publisher's platform side: calls with and without an answer, synchronous queries, and events. The
/// connection is initialized on first use. Before the first use of each request or event, the bridge queries whether the platform
/// side has enabled it. Callbacks for a disabled request or event are called immediately with an error.
/// </summary>
public sealed class UNBridge : Component
{
    public const int ERROR_CODE_DISASTER_RECOVERY = -9999;
    public const string ERROR_MSG_DISASTER_RECOVERY = "method invalid";

    /// <summary>The timeout for requests that wait for the player or transfer a file.</summary>
    internal const long NoTimeout = long.MaxValue;

    /// <summary>The requests and events that are always enabled.</summary>
    static readonly HashSet<string> ignoreTarget =
    [
        "requestSDKInit",
        "requestPermission",
        "requestPermissionsResult",
        "privacyResult",
        "setQMPatchVersion",
        "requestSdkMonitorEvent",
        "requestTrackSDKEvent",
    ];
    static readonly Dictionary<string, bool> checkedTarget = [];
    static UNBridge? current;

    public static void InitBridge()
    {
        if (current is not null)
            return;
        var holder = new SceneObject("UNBridge");
        DontDestroyOnLoad(holder);
        current = holder.AddComponent<UNBridge>();
        LogUtils.D("InitBridge");
        current.Init();
    }

    public void Init()
    {
        MockUtils.InitMockData();
        BridgeCore.StartTimer();
    }

    public override void OnDestroy()
    {
        BridgeCore.StopTimer();
        LogUtils.D("UNBridge Destroy");
    }

    public static void setCallBackTimeout(long ms)
    {
        InitBridge();
        BridgeCore.setCallBackTimeout(ms);
    }

    public static void RegisterAPI(string name, IBridgeAPI api)
    {
        InitBridge();
        BridgeCore.RegisterAPI(name, api);
    }

    public static void RegisterAPI(string name, BridgeAPI api)
    {
        InitBridge();
        BridgeCore.RegisterAPI(name, api);
    }

    public static void RegisterEvent(string target)
    {
        InitBridge();
        BridgeCore.RegisterEvent(target);
    }

    /// <summary>Sends a message without waiting for an answer.</summary>
    public static void Call(string target, JsonNode? param = null)
    {
        InitBridge();
        if (checkMethodEnable(target))
            DesktopUtils.CallNative(BridgeCore.TYPE_CALL, target, param, 0);
    }

    /// <summary>Sends a message and passes the answer, failure or timeout to the callback.</summary>
    /// <param name="timeout">The timeout in milliseconds; 0 selects the default of the bridge.</param>
    public static void Call(string target, JsonNode? param, BridgeCallBack callback, long timeout = 0)
    {
        InitBridge();
        if (MockUtils.Call(target, param, callback))
            return;
        if (!checkMethodEnable(target))
            callbackRecovery(callback);
        else if (BridgeCore.Call(target, param, callback, timeout) is > 0 and var id)
            DesktopUtils.CallNative(BridgeCore.TYPE_CALL, target, param, id);
    }

    /// <summary>
    /// Sends a message and waits for the value: a string, int, long, double, bool or <see cref="JsonNode"/>, or null.
    /// </summary>
    public static object? CallSync(string target, JsonNode? param = null)
    {
        InitBridge();
        if (MockUtils.CallSync(target, out object? value))
            return value;
        return checkMethodEnable(target) ? DesktopUtils.CallNativeSync(BridgeCore.TYPE_CALL, target, param) : null;
    }

    public static void Listen(string target, BridgeCallBack callBack) => Listen(target, true, callBack);

    /// <summary>Calls the callback for every event with this name until <see cref="UnListen"/>.</summary>
    /// <param name="overOld">Whether to replace an existing listener.</param>
    public static void Listen(string target, bool overOld, BridgeCallBack callBack)
    {
        InitBridge();
        if (!checkMethodEnable(target))
        {
            callbackRecovery(callBack);
            return;
        }
        BridgeCore.Listen(target, overOld, callBack);
        DesktopUtils.CallNative(BridgeCore.TYPE_LISTEN, target, null, 0);
    }

    public static void UnListen(string target)
    {
        InitBridge();
        BridgeCore.UnListen(target);
        DesktopUtils.CallNative(BridgeCore.TYPE_UNLISTEN, target, null, 0);
    }

    public static void CallMock(string target, JsonNode? param, JsonNode? mock, BridgeCallBack callBack)
    {
        InitBridge();
        BridgeCore.CallMock(target, param, mock, callBack);
    }

    public static void ListenMock(string target, JsonNode? mock, BridgeCallBack callBack)
    {
        InitBridge();
        BridgeCore.ListenMock(target, mock, callBack);
    }

    /// <summary>Processes an answer or event from the platform side. Must be called on the main thread.</summary>
    public static void HandleMsgFromNative(string msg) => BridgeCore.HandleMsgFromNative(msg);

    /// <summary>Processes an answer or event from the platform side in the next frame. Can be called from any thread.</summary>
    public static void HandleMsgFromEnder(string msg) => Loom.QueueOnMainThread(() => HandleMsgFromNative(msg));

    public static bool checkMethodEnable(string? target)
    {
        if (target is null)
            return false;
        if (ignoreTarget.Contains(target))
            return true;
        if (checkedTarget.TryGetValue(target, out bool isEnabled))
            return isEnabled;
        return checkedTarget[target] = QueryIsEnabled(target);
    }

    static bool QueryIsEnabled(string target)
    {
        object? answer = DesktopUtils.CallNativeSync(
            BridgeCore.TYPE_CALL,
            "checkMethodEnable",
            new JsonObject { ["key"] = target }
        );
        bool isEnabled = answer is null || (bool)answer;
        if (LogUtils.DEBUG)
            LogUtils.D($"check method result: {isEnabled}, res: {answer ?? "null"}");
        if (!isEnabled)
            LogUtils.D(ERROR_CODE_DISASTER_RECOVERY + ERROR_MSG_DISASTER_RECOVERY + ":" + target);
        return isEnabled;
    }

    /// <summary>Calls the callback with the error for a disabled method.</summary>
    public static void callbackRecovery(BridgeCallBack callBack) =>
        callBack.OnSuccess!(
            new JsonObject { ["code"] = ERROR_CODE_DISASTER_RECOVERY, ["message"] = ERROR_MSG_DISASTER_RECOVERY }
        );
}
