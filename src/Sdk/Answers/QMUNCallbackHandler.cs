using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

/// <summary>
/// Converts an answer to an answer class and passes it to the caller's callback. Failures and timeouts are passed in the same
/// way, so the callback is always called.
/// </summary>
public sealed class QMUNCallbackHandler : BridgeCallBack
{
    const int TimedOut = -321;

    readonly string area;

    QMUNCallbackHandler(string area)
    {
        this.area = area;
        OnFailed = OnFailCallBack;
        OnTimeout = OnTimeoutCallBack;
    }

    /// <param name="callback">The caller's callback, or null to ignore the answer.</param>
    /// <param name="line">The text before the answer in the bridge's log.</param>
    /// <param name="area">The name of the service in the message for a timeout.</param>
    public static QMUNCallbackHandler For<T>(Action<T>? callback, string line, string area = "UN")
        where T : new() => ForJson(data => SdkUtil.InvokeAction(callback, SdkUtil.ToObject<T>(data)), line, area);

    /// <summary>Creates a handler for answers that have no answer class.</summary>
    public static QMUNCallbackHandler ForJson(Action<JsonNode?> callback, string line, string area = "UN") =>
        new(area)
        {
            OnSuccess = data =>
            {
                LogUtils.D(line, data);
                SdkUtil.InvokeAction(callback, data);
            },
        };

    void OnFailCallBack(int code, string failMsg)
    {
        LogUtils.E($"接口访问失败 {code} {failMsg}");
        Answer(code, failMsg);
    }

    void OnTimeoutCallBack() => Answer(TimedOut, $"{area} - request time out");

    void Answer(int code, string message) => OnSuccess?.Invoke(new JsonObject { ["code"] = code, ["message"] = message });
}
