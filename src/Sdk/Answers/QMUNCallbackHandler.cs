using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

/// <summary>
/// Makes the record of an answer and hands it to who asked. A failure and a time-out arrive as such a record too, so that whoever
/// waits always hears something.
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

    /// <param name="callback">Who asked; null asks without caring for the answer.</param>
    /// <param name="line">How the answer is announced in the bridge's log.</param>
    /// <param name="area">Names the requests of a service in the message of a time-out.</param>
    public static QMUNCallbackHandler For<T>(Action<T>? callback, string line, string area = "UN")
        where T : new() => ForJson(data => SdkUtil.InvokeAction(callback, SdkUtil.ToObject<T>(data)), line, area);

    /// <summary>For answers that have no record.</summary>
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
