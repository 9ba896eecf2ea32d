using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using UNBridgeLib;

namespace QSDK;

/// <summary>
/// Whatever the game's keepers need to know: faults, log lines, events with figures, files, and how long something took. Arguments that
/// hold JSON raise an error in the caller when they cannot be read.
/// </summary>
[ScriptApi]
public sealed class MonitorService : IMonitorService
{
    readonly MainSDK _mainSDK = QMSDKMgr.instance.SDK;

    /// <summary>Nothing on this platform raises it.</summary>
    public event SystemLogUploadEventHandler? SystemLogUploadEvent
    {
        add { }
        remove { }
    }

    /// <summary>The one request that any thread may make. It is sent with the next frame.</summary>
    [NoVAzaviz]
    public void ReportException(ExceptionInfo exceptionInfo)
    {
        JsonNode? filter = Parse(exceptionInfo.FilterJson);
        JsonNode? extraParams = Parse(exceptionInfo.ExtraParamsJson);
        // On the main thread it goes at once: there may be no next frame.
        if (MainThread.IsCurrent)
            Send();
        else
            Loom.QueueOnMainThread(Send);

        void Send() =>
            _mainSDK.SdkLogException(exceptionInfo.Name, exceptionInfo.Reason, exceptionInfo.Stack, filter, extraParams);
    }

    /// <summary>Reports arrive without delay, so nothing is left to do.</summary>
    [NoVAzaviz]
    public void ReportExceptionByDelay(ExceptionInfo exceptionInfo) { }

    public void AddTags(Dictionary<string, string>? tagMap) => _mainSDK.SdkAddTags(tagMap);

    public void AddTagsByJson(string? tagMapJsonStr) => _mainSDK.SdkAddTagsByJson(tagMapJsonStr);

    public void AddCustomInfo(Dictionary<string, string>? customInfo) => _mainSDK.SdkAddCustomInfo(customInfo);

    public void AddCustomInfoByJson(string? customInfoJsonStr) => _mainSDK.SdkAddCustomInfoByJson(customInfoJsonStr);

    public void Log(MonitorLogLevel level, string content) => _mainSDK.SdkLog((QMDevLogLevel)level, content);

    /// <param name="metric">Its figures, as JSON.</param>
    /// <param name="category">What it can be grouped by, as JSON.</param>
    public void LogEvent(string eventName, string? metric, string? category, string? extraValue) =>
        _mainSDK.SdkLogEvent(
            eventName,
            metric is null ? null : JsonNode.Parse(metric),
            category is null ? null : JsonNode.Parse(category),
            extraValue
        );

    public void UploadFile(UploadFileInfo info, Dictionary<string, string> extraInfo, UploadFileDelegate? callback)
    {
        var extra = new JsonObject(extraInfo.Select(pair => KeyValuePair.Create(pair.Key, (JsonNode?)pair.Value)));
        _mainSDK.SdkUploadFile(info.Path, info.Type, info.Scene, extra, answer => callback?.Invoke(answer.ConvertToResult()));
    }

    public void ReportPatchVersion(string? version)
    {
        if (string.IsNullOrEmpty(version))
            GLog.LogError("version is null at SetPatchVersion.");
        else
            _mainSDK.SetQMPatchVersion(version);
    }

    /// <summary>Sends the logs of a time that a player has had trouble in. The callback hears how many files there were.</summary>
    /// <param name="startTime">In milliseconds since 1970.</param>
    public void ReportLogByUsers(long startTime, long endTime, string scene, ReportALogByUsersEventHandler? callback) =>
        _mainSDK.SdkReportLogByUser(
            startTime,
            endTime,
            scene,
            new()
            {
                OnSuccess = data =>
                {
                    GLog.LogInfo("onReportLogEventHandler:" + Json.Write(data));
                    bool isSuccess = Json.Text(data?["isSuccess"]) is "1" or "true" or "True";
                    callback?.Invoke(isSuccess, data is null ? 0 : DataUtils.GetInt(data, "fileCount"));
                },
            }
        );

    /// <summary>The system's own log stays with the system.</summary>
    public void EnableSystemLogUpload(bool enable) { }

    /// <inheritdoc cref="EnableSystemLogUpload"/>
    public void OutputSystemLog(List<string> contents) { }

    /// <summary>Begins to measure the start of the game.</summary>
    public void StartTrace() => _mainSDK.SDKStartTrace();

    /// <param name="maxTimeMs">A start that took longer counts as interrupted.</param>
    public void StopTrace(string launchTag, long maxTimeMs, string endActivityName) =>
        _mainSDK.SDKEndTrace(launchTag, endActivityName, maxTimeMs);

    public void CancelTrace() => _mainSDK.SDKCancelTrace();

    /// <summary>Begins to measure a part of it.</summary>
    public void StartSpan(string moduleName, string taskName) => _mainSDK.SDKStartSpan(moduleName, taskName);

    public void StopSpan(string moduleName, string taskName) => _mainSDK.SDKEndSpan(moduleName, taskName);

    public void ReportThreadCount(string scene) => _mainSDK.SDKReportTrace(scene);

    public void StartReportCurrent(string scene) => _mainSDK.SDKStartCollectCurrent(scene);

    public void StopReportCurrent(string scene) => _mainSDK.SDKStopCollectCurrent(scene);

    static JsonNode? Parse(string? json) => string.IsNullOrEmpty(json) ? null : JsonNode.Parse(json);
}
