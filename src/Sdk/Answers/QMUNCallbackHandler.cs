using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

/// <summary>
/// Converts an answer to an answer class and passes it to the caller's callback. Failures and timeouts are passed in the same
/// way, so the callback is always called.
/// </summary>
public sealed class QMUNCallbackHandler : BridgeCallBack
{
    const int TimeoutCode = -321;

    readonly string serviceName;

    QMUNCallbackHandler(string serviceName)
    {
        this.serviceName = serviceName;
        OnFailed = OnFailCallBack;
        OnTimeout = OnTimeoutCallBack;
    }

    /// <param name="callback">The caller's callback, or null to ignore the answer.</param>
    /// <param name="logPrefix">The text before the answer in the bridge's log.</param>
    /// <param name="serviceName">The name of the service in the message for a timeout.</param>
    public static QMUNCallbackHandler Create<T>(Action<T>? callback, string logPrefix, string serviceName = "UN")
        where T : new() =>
        CreateForJson(data => SdkUtil.InvokeAction(callback, SdkUtil.ToObject<T>(data)), logPrefix, serviceName);

    /// <summary>Creates a handler for answers that have no answer class.</summary>
    public static QMUNCallbackHandler CreateForJson(Action<JsonNode?> callback, string logPrefix, string serviceName = "UN") =>
        new(serviceName)
        {
            OnSuccess = data =>
            {
                LogUtils.D(logPrefix, data);
                SdkUtil.InvokeAction(callback, data);
            },
        };

    void OnFailCallBack(int code, string failMsg)
    {
        LogUtils.E($"接口访问失败 {code} {failMsg}");
        InvokeWithError(code, failMsg);
    }

    void OnTimeoutCallBack() => InvokeWithError(TimeoutCode, $"{serviceName} - request time out");

    void InvokeWithError(int code, string message) =>
        OnSuccess?.Invoke(new JsonObject { ["code"] = code, ["message"] = message });
}
