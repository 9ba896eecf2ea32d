using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>
/// For requests that are answered by an event. Several can be under way at once, and no event says which of them it answers: the
/// platform side answers them in their order, so each event goes to the oldest request that still waits for it.
/// </summary>
public static class EventAnswers
{
    readonly record struct Waiting(BridgeCallBack CallBack, Func<JsonNode?, bool>? IsLast);

    static readonly Dictionary<string, Queue<Waiting>> requests = [];

    /// <param name="eventTarget">The event that brings the answer.</param>
    /// <param name="isLast">For requests with more than one event: whether this data ends the request.</param>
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
        Await(eventTarget, callBack, isLast);
        UNBridge.Call(target, param);
    }

    /// <summary>For a request with several events: waits for one of them. The request itself is sent afterwards.</summary>
    public static void Await(string eventTarget, BridgeCallBack callBack, Func<JsonNode?, bool>? isLast = null)
    {
        if (!requests.TryGetValue(eventTarget, out var waiting))
            requests[eventTarget] = waiting = [];
        waiting.Enqueue(new(callBack, isLast));
        if (waiting.Count == 1)
            UNBridge.Listen(eventTarget, new() { OnSuccess = data => Deliver(eventTarget, waiting, data) });
    }

    static void Deliver(string eventTarget, Queue<Waiting> waiting, JsonNode? data)
    {
        var (callBack, isLast) = waiting.Peek();
        if (isLast is null || isLast(data))
        {
            waiting.Dequeue();
            if (waiting.Count == 0)
                UNBridge.UnListen(eventTarget);
        }
        callBack.OnSuccess?.Invoke(data);
    }
}
