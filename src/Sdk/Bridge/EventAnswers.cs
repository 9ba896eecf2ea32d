using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>
/// Sends requests that are answered by events. An event does not name its request, but the platform side answers requests in
/// order. Each event therefore belongs to the oldest pending request.
/// </summary>
public static class EventAnswers
{
    readonly record struct PendingRequest(BridgeCallBack CallBack, Func<JsonNode?, bool>? IsLast);

    static readonly Dictionary<string, Queue<PendingRequest>> pendingRequests = [];

    /// <param name="eventTarget">The event that contains the answer.</param>
    /// <param name="isLast">For requests with several events: returns whether an event is the last one of its request.</param>
    public static void Call(
        string target,
        JsonNode? param,
        string eventTarget,
        BridgeCallBack callBack,
        Func<JsonNode?, bool>? isLast = null
    )
    {
        UNBridge.InitBridge();
        if (!UNBridge.checkMethodEnable(target) || !UNBridge.checkMethodEnable(eventTarget))
        {
            UNBridge.callbackRecovery(callBack);
            return;
        }
        AddCallBack(eventTarget, callBack, isLast);
        UNBridge.Call(target, param);
    }

    /// <summary>Registers a callback for one of the events of a request. The caller sends the request afterwards.</summary>
    public static void AddCallBack(string eventTarget, BridgeCallBack callBack, Func<JsonNode?, bool>? isLast = null)
    {
        if (!pendingRequests.TryGetValue(eventTarget, out var pending))
            pendingRequests[eventTarget] = pending = [];
        pending.Enqueue(new(callBack, isLast));
        if (pending.Count == 1)
            UNBridge.Listen(eventTarget, new() { OnSuccess = data => DispatchEvent(eventTarget, pending, data) });
    }

    static void DispatchEvent(string eventTarget, Queue<PendingRequest> pending, JsonNode? data)
    {
        var (callBack, isLast) = pending.Peek();
        if (isLast is null || isLast(data))
        {
            pending.Dequeue();
            if (pending.Count == 0)
                UNBridge.UnListen(eventTarget);
        }
        callBack.OnSuccess?.Invoke(data);
    }
}
