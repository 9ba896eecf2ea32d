using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

// Reports, logs and time measurements for the publisher. Most of these requests have no answer.
public sealed partial class MainSDK
{
    public void SdkTrackEvent(string eventName, JsonNode? eventParams)
    {
        var param = new JsonObject { ["eventName"] = eventName };
        if (eventParams is not null)
            param["eventParams"] = eventParams;
        UNBridge.Call(SDKMethodName.SdkTrackEvent, param);
    }

    public void SdkRegisterDeepLink(string url) =>
        UNBridge.Call(SDKMethodName.SdkRegisterDeepLink, new JsonObject { ["url"] = url });

    public void SDKLaunchEvent() => UNBridge.Call(SDKMethodName.SDKLaunchEvent);

    public void SdkLog(QMDevLogLevel level, string content) =>
        UNBridge.Call(SDKMethodName.SdkQMLog, new JsonObject { ["level"] = (int)level, ["content"] = content });

    /// <summary>
    /// Requests the upload of the logs that were written between two Unix times, which are in seconds or milliseconds. The
    /// handler receives the event "onReportALogByUsersEvent".
    /// </summary>
    public void SdkReportLogByUser(long startTime, long endTime, string scene, BridgeCallBack handler)
    {
        var data = new JsonObject
        {
            ["startTime"] = startTime,
            ["endTime"] = endTime,
            ["scene"] = scene,
        };
        EventAnswers.Call(
            SDKMethodName.SDKReportALogByUsers,
            new JsonObject { ["data"] = data },
            SDKMethodName.SDKOnReportALogByUsersEvent,
            handler
        );
    }

    public void SdkLogException(string name, string reason, string stack, JsonNode? filter = null, JsonNode? extraParams = null)
    {
        JsonObject param = CreateException(name, reason, stack);
        if (filter is not null)
            param["filters"] = filter;
        if (extraParams is not null)
            param["params"] = extraParams;
        UNBridge.Call(SDKMethodName.SdkQMLogException, param);
    }

    public void SdkLogExceptionSyn(string name, string reason, string stack) =>
        UNBridge.Call(SDKMethodName.SdkQMLogExceptionSyn, CreateException(name, reason, stack));

    static JsonObject CreateException(string name, string reason, string stack) =>
        new()
        {
            ["name"] = name,
            ["reason"] = reason,
            ["stack"] = stack,
        };

    public void SdkAddTags(Dictionary<string, string>? tagInfo) => SendTexts(SDKMethodName.SdkQMAddTags, tagInfo);

    public void SdkAddCustomInfo(Dictionary<string, string>? customInfo) =>
        SendTexts(SDKMethodName.SdkQMAddCustomInfo, customInfo);

    static void SendTexts(string target, Dictionary<string, string>? texts)
    {
        if (texts is not { Count: > 0 })
            return;
        var data = new JsonObject(texts.Select(pair => KeyValuePair.Create(pair.Key, (JsonNode?)pair.Value)));
        UNBridge.Call(target, new JsonObject { ["data"] = data });
    }

    public void SdkAddTagsByJson(string? tagInfoJsonStr) => SendText(SDKMethodName.SdkQMAddTagsByJson, tagInfoJsonStr);

    public void SdkAddCustomInfoByJson(string? customInfoJsonStr) =>
        SendText(SDKMethodName.SdkQMAddCustomInfoByJson, customInfoJsonStr);

    static void SendText(string target, string? json)
    {
        if (!string.IsNullOrEmpty(json))
            UNBridge.Call(target, new JsonObject { ["data"] = json });
    }

    public void SdkUploadFile(string path, string? type, string? scene, JsonNode? extraInfo, Action<CallbackResult>? callback)
    {
        var data = new JsonObject
        {
            ["path"] = path,
            ["type"] = type ?? "",
            ["scene"] = scene ?? "",
            ["params"] = extraInfo ?? "",
        };
        UNBridge.Call(
            SDKMethodName.SdkQMUploadFile,
            new JsonObject { ["data"] = data },
            QMUNCallbackHandler.Create(callback, "OnUploadFileCallBack:"),
            UNBridge.NoTimeout
        );
    }

    public void SdkLogEvent(string eventName, JsonNode? metric, JsonNode? category, JsonNode? extraValue)
    {
        var data = new JsonObject
        {
            ["event"] = eventName,
            ["metric"] = metric,
            ["category"] = category,
            ["extraValue"] = extraValue,
        };
        UNBridge.Call(SDKMethodName.SdkQMLogEvent, new JsonObject { ["data"] = data });
    }

    public void SDKStartTrace() => UNBridge.Call(SDKMethodName.SDKStartTrace);

    public void SDKStartSpan(string moduleName, string taskName) => SendSpan(SDKMethodName.SDKStartSpan, moduleName, taskName);

    public void SDKEndSpan(string moduleName, string taskName) => SendSpan(SDKMethodName.SDKEndSpan, moduleName, taskName);

    static void SendSpan(string target, string moduleName, string taskName) =>
        UNBridge.Call(target, new JsonObject { ["moduleName"] = moduleName, ["taskName"] = taskName });

    public void SDKEndTrace(string launchTag, string endActivityName, long maxTimeMs)
    {
        var param = new JsonObject
        {
            ["launchTag"] = launchTag,
            ["endActivityName"] = endActivityName,
            ["maxTimeMs"] = maxTimeMs,
        };
        UNBridge.Call(SDKMethodName.SDKEndTrace, param);
    }

    public void SDKCancelTrace() => UNBridge.Call(SDKMethodName.SDKCancelTrace);

    public void SDKReportTrace(string scene) => SendScene(SDKMethodName.SDKReportThreadCount, scene);

    public void SDKStartCollectCurrent(string scene) => SendScene(SDKMethodName.SDKStartCollectCurrent, scene);

    public void SDKStopCollectCurrent(string scene) => SendScene(SDKMethodName.SDKStopCollectCurrent, scene);

    static void SendScene(string target, string scene) => UNBridge.Call(target, new JsonObject { ["scene"] = scene });
}
