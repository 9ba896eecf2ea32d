using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>
/// Stores the pending calls, the event listeners and the functions that the platform side can call, and dispatches the messages
/// from the platform side. <see cref="UNBridge"/> sends messages. The class must be used on the main thread; only the search for
/// expired calls runs on a pool thread.
/// </summary>
/// <remarks>The public methods are part of the published interface. Keep them, even if they have no caller.</remarks>
public static class BridgeCore
{
    public const int TYPE_CALL = 0;
    public const int TYPE_LISTEN = 1;
    public const int TYPE_UNLISTEN = 2;
    public const int TYPE_EVENT = 3;

    /// <summary>The source of messages from the game, and of the answers to them.</summary>
    public const int SOURCE_PALLAD = 1;
    public const int SOURCE_NATIVE = 2;
    public const int SOURCE_WEBGL = 3;

    public const int SUCCESS = 0;
    public const int ERROR_UNSUPPORT = 100;
    public const int ERROR_NOT_SUPPORT_SYNC = 101;
    public const int ERROR_LACK_PARAM = 102;
    public const int ERROR_NOT_SUPPORT_ASYN = 103;

    const long TIMEOUT_TIME = 10000;
    static readonly TimeSpan scanInterval = TimeSpan.FromSeconds(1);

    static readonly Lock gate = new();
    static readonly Dictionary<long, BridgeCallBack> CallbackMap = [];
    static readonly Dictionary<string, BridgeCallBack> EventMap = [];
    static readonly Dictionary<string, IBridgeAPI> ApiMap = [];
    static readonly Dictionary<string, BridgeAPI> BridgeDelegateMap = [];
    static readonly HashSet<string> LocalEventList = [];
    static readonly HashSet<string> RemoteEventList = [];
    static ITimer? Timer;
    static long MaxTimeoutTime = TIMEOUT_TIME;

    /// <summary>The time of the last search for expired calls.</summary>
    static long SearchTime;

    /// <summary>Whether the main thread has run since the last search for expired calls.</summary>
    static volatile bool HasMainThreadRun;

    /// <summary>Gets or sets the clock. Tests replace it.</summary>
    internal static TimeProvider Clock { get; set; } = TimeProvider.System;

    public static void StartTimer()
    {
        if (Timer is not null)
            return;
        (SearchTime, HasMainThreadRun) = (Now, true);
        Timer = Clock.CreateTimer(_ => FindExpiredCalls(), null, scanInterval, scanInterval);
        LogUtils.D("Start Timer");
    }

    public static void StopTimer()
    {
        Timer?.Dispose();
        Timer = null;
    }

    /// <summary>Sets the timeout in milliseconds for calls that specify none.</summary>
    public static void setCallBackTimeout(long ms)
    {
        if (ms < 1)
            LogUtils.E("timeout must > 0");
        else
            MaxTimeoutTime = ms;
    }

    public static void RegisterAPI(string name, IBridgeAPI api)
    {
        if (string.IsNullOrEmpty(name) || api is null)
            LogUtils.W("RegisterAPI:param can't be null.");
        else
            ApiMap.TryAdd(name, api);
    }

    public static void RegisterAPI(string name, BridgeAPI api)
    {
        if (string.IsNullOrEmpty(name) || api is null)
            LogUtils.W("RegisterAPI:param can't be null.");
        else
            BridgeDelegateMap.TryAdd(name, api);
    }

    /// <summary>Registers an event that the game may send.</summary>
    public static void RegisterEvent(string target)
    {
        if (string.IsNullOrEmpty(target))
            LogUtils.W("RegisterEvent:target can't be null.");
        else
            LocalEventList.Add(target);
    }

    /// <summary>
    /// Returns whether an event can be sent: the game must have registered it, and the platform side must listen to it.
    /// </summary>
    public static bool SendEvent(string target, JsonNode? data)
    {
        if (string.IsNullOrEmpty(target))
        {
            LogUtils.W("RegisterAPI:param null.");
            return false;
        }
        if (LocalEventList.Contains(target) && RemoteEventList.Contains(target))
            return true;
        LogUtils.W("LoalEventMap & RemoteEventMap is emtpy.");
        return false;
    }

    public static long Call(string target, JsonNode? param, BridgeCallBack callBack) => Call(target, param, callBack, 0);

    /// <summary>
    /// Registers the callback of a call and returns the ID that the answer will contain, or 0 if the target is empty.
    /// </summary>
    public static long Call(string target, JsonNode? param, BridgeCallBack callBack, long timeout)
    {
        if (string.IsNullOrEmpty(target))
        {
            LogUtils.W("Call:target can't be null.");
            return 0;
        }
        callBack.TimeoutTime = timeout;
        callBack.AddTime = Now;
        long id = MsgUtils.GetCallBackId();
        lock (gate)
        {
            while (!CallbackMap.TryAdd(id, callBack))
                id++;
        }
        return id;
    }

    public static void Listen(string target, bool overOld, BridgeCallBack callBack)
    {
        if (string.IsNullOrEmpty(target))
            LogUtils.W("Listen:target can't be null.");
        else if (overOld)
            EventMap[target] = callBack;
        else
            EventMap.TryAdd(target, callBack);
    }

    public static void UnListen(string target)
    {
        if (string.IsNullOrEmpty(target))
            LogUtils.W("UnListen:target can't be null.");
        else
            EventMap.Remove(target);
    }

    public static void CallMock(string target, JsonNode? param, JsonNode? mock, BridgeCallBack callBack) =>
        InvokeMock("CallMock", target, mock, callBack);

    public static void ListenMock(string target, JsonNode? mock, BridgeCallBack callBack) =>
        InvokeMock("ListenMock", target, mock, callBack);

    static void InvokeMock(string caller, string target, JsonNode? mock, BridgeCallBack? callBack)
    {
        if (string.IsNullOrEmpty(target))
            LogUtils.W($"{caller}:target can't be null.");
        else
            callBack?.OnSuccess?.Invoke(mock);
    }

    public static void InvokeMockEvent(string target, JsonNode? data) => RaiseEvent(target, data);

    /// <summary>Processes a message from the platform side. Must be called on the main thread.</summary>
    public static void HandleMsgFromNative(string json)
    {
        LogUtils.D("HandleMsgFromNative:", json);
        BridgeMsg msg = MsgUtils.ParseMsg(json);
        if (msg.Source == SOURCE_PALLAD)
            HandleNativeCallBack(msg);
        else if (msg.Source is SOURCE_NATIVE or SOURCE_WEBGL && msg.Target != "")
            HandleNativeCall(msg);
    }

    static void HandleNativeCallBack(BridgeMsg msg)
    {
        LogUtils.D("HandleNativeCallBack");
        if (msg.Code == SUCCESS && msg.Type != TYPE_CALL || RemoveCallBack(msg.CallbackId) is not { } callBack)
            return;
        try
        {
            if (msg.Code != SUCCESS)
                callBack.OnFailed?.Invoke(msg.Code, msg.FailMsg);
            else
                callBack.OnSuccess?.Invoke(msg.Data);
        }
        catch (Exception exception)
        {
            LogUtils.E($"{exception.Message}\n{exception.StackTrace}");
        }
    }

    static void HandleNativeCall(BridgeMsg msg)
    {
        LogUtils.D("HandleNativeCall");
        switch (msg.Type)
        {
            case TYPE_CALL:
                CallApi(msg);
                break;
            case TYPE_LISTEN:
                RemoteEventList.Add(msg.Target);
                break;
            case TYPE_UNLISTEN:
                RemoteEventList.Remove(msg.Target);
                break;
            case TYPE_EVENT:
                RaiseEvent(msg.Target, msg.Data);
                break;
        }
    }

    static void CallApi(BridgeMsg msg)
    {
        var context = new UNBridgeContext(msg);
        if (ApiMap.TryGetValue(msg.Target, out var api))
        {
            LogUtils.D("OnCall:" + msg.Target);
            api.OnCall(context, msg.Param);
        }
        else if (BridgeDelegateMap.TryGetValue(msg.Target, out var function) && function.OnCallBridgeAPI is { } call)
        {
            LogUtils.D("OnCallBridgeAPI:" + msg.Target);
            call(context, msg.Param);
        }
        else
        {
            string message = $"There is No Api Named[{msg.Target}],Are you had registered?";
            LogUtils.W(message);
            context.CallBackFailed(ERROR_UNSUPPORT, message);
        }
    }

    static void RaiseEvent(string target, JsonNode? data)
    {
        if (EventMap.TryGetValue(target, out var listener))
            listener.OnSuccess?.Invoke(data);
    }

    static BridgeCallBack? RemoveCallBack(long id)
    {
        lock (gate)
            return CallbackMap.Remove(id, out var callBack) ? callBack : null;
    }

    static long Now => Clock.GetElapsedTime(0).Ticks;

    /// <summary>
    /// Searches for expired calls on a pool thread and reports the timeouts on the main thread. While the main thread does not
    /// run, for example in a suspended process, no waiting time passes, because most answers need a few frames to arrive.
    /// </summary>
    static void FindExpiredCalls()
    {
        lock (gate)
        {
            long now = Now;
            long elapsed = now - SearchTime;
            SearchTime = now;
            if (!HasMainThreadRun)
            {
                foreach (BridgeCallBack callBack in CallbackMap.Values)
                    callBack.AddTime += elapsed;
                return;
            }
            foreach (var (id, callBack) in CallbackMap)
            {
                long timeout = callBack.TimeoutTime > 0 ? callBack.TimeoutTime : MaxTimeoutTime;
                if ((now - callBack.AddTime) / TimeSpan.TicksPerMillisecond > timeout)
                    Loom.QueueOnMainThread(() => ReportTimeout(id));
            }
            HasMainThreadRun = false;
            Loom.QueueOnMainThread(static () => HasMainThreadRun = true);
        }
    }

    static void ReportTimeout(long id)
    {
        if (RemoveCallBack(id) is not { } callBack)
            return;
        LogUtils.D($"Remove timeout callback:{id}");
        if (callBack.OnTimeout is { } onTimeout)
            onTimeout();
        else
            LogUtils.D($"Callback onTimeout is null, type: {callBack.GetType().Name}");
    }
}
