using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using UNBridgeLib;

namespace QSDK;

/// <summary>
/// Reports technical information to the operators of the game: errors, log lines, events, files and durations. Methods with JSON
/// arguments throw an exception if the text is not valid JSON.
/// </summary>
[ScriptApi]
public sealed class MonitorService : IMonitorService
{
    readonly MainSDK mainSDK = QMSDKMgr.instance.SDK;

    /// <summary>Never raised on this platform.</summary>
    public event SystemLogUploadEventHandler? SystemLogUploadEvent
    {
        add { }
        remove { }
    }

    /// <summary>
    /// Reports an error. This is the only report that can be made on any thread; on threads other than the main thread, it is
    /// sent in the next frame.
    /// </summary>
    [NoVAzaviz]
    public void ReportException(ExceptionInfo exceptionInfo)
    {
        JsonNode? filter = Parse(exceptionInfo.FilterJson);
        JsonNode? extraParams = Parse(exceptionInfo.ExtraParamsJson);
        // Send immediately on the main thread, because there may be no next frame.
        if (MainThread.IsCurrent)
            Send();
        else
            Loom.QueueOnMainThread(Send);

        void Send() =>
            mainSDK.SdkLogException(exceptionInfo.Name, exceptionInfo.Reason, exceptionInfo.Stack, filter, extraParams);
    }

    /// <summary>Does nothing, because all reports are sent without delay.</summary>
    [NoVAzaviz]
    public void ReportExceptionByDelay(ExceptionInfo exceptionInfo) { }

    public void AddTags(Dictionary<string, string>? tagMap) => mainSDK.SdkAddTags(tagMap);

    public void AddTagsByJson(string? tagMapJsonStr) => mainSDK.SdkAddTagsByJson(tagMapJsonStr);

    public void AddCustomInfo(Dictionary<string, string>? customInfo) => mainSDK.SdkAddCustomInfo(customInfo);

    public void AddCustomInfoByJson(string? customInfoJsonStr) => mainSDK.SdkAddCustomInfoByJson(customInfoJsonStr);

    public void Log(MonitorLogLevel level, string content) => mainSDK.SdkLog((QMDevLogLevel)level, content);

    /// <param name="metric">The measured values as JSON text.</param>
    /// <param name="category">The values by which events can be grouped, as JSON text.</param>
    public void LogEvent(string eventName, string? metric, string? category, string? extraValue) =>
        mainSDK.SdkLogEvent(
            eventName,
            metric is null ? null : JsonNode.Parse(metric),
            category is null ? null : JsonNode.Parse(category),
            extraValue
        );

    public void UploadFile(UploadFileInfo info, Dictionary<string, string> extraInfo, UploadFileDelegate? callback)
    {
        var extra = new JsonObject(extraInfo.Select(pair => KeyValuePair.Create(pair.Key, (JsonNode?)pair.Value)));
        mainSDK.SdkUploadFile(info.Path, info.Type, info.Scene, extra, answer => callback?.Invoke(answer.ConvertToResult()));
    }

    public void ReportPatchVersion(string? version)
    {
        if (string.IsNullOrEmpty(version))
            GLog.LogError("version is null at SetPatchVersion.");
        else
            mainSDK.SetQMPatchVersion(version);
    }

    /// <summary>
    /// Uploads the logs of a period in which a player had a problem. The callback receives the number of files.
    /// </summary>
    /// <param name="startTime">The start of the period as a Unix time in seconds or milliseconds.</param>
    public void ReportLogByUsers(long startTime, long endTime, string scene, ReportALogByUsersEventHandler? callback) =>
        mainSDK.SdkReportLogByUser(
            startTime,
            endTime,
            scene,
            new()
            {
                OnSuccess = data =>
                {
                    GLog.LogInfo("onReportLogEventHandler:" + Json.Serialize(data));
                    bool isSuccess = Json.ToText(data?["isSuccess"]) is "1" or "true" or "True";
                    callback?.Invoke(isSuccess, data is null ? 0 : DataUtils.GetInt(data, "fileCount"));
                },
            }
        );

    /// <summary>Does nothing, because the log of the operating system is not uploaded.</summary>
    public void EnableSystemLogUpload(bool enable) { }

    /// <inheritdoc cref="EnableSystemLogUpload"/>
    public void OutputSystemLog(List<string> contents) { }

    /// <summary>Starts to measure the startup time of the game.</summary>
    public void StartTrace() => mainSDK.SDKStartTrace();

    /// <param name="maxTimeMs">
    /// The maximum duration in milliseconds. A longer startup counts as interrupted and is not reported.
    /// </param>
    public void StopTrace(string launchTag, long maxTimeMs, string endActivityName) =>
        mainSDK.SDKEndTrace(launchTag, endActivityName, maxTimeMs);

    public void CancelTrace() => mainSDK.SDKCancelTrace();

    /// <summary>Starts to measure a part of the startup.</summary>
    public void StartSpan(string moduleName, string taskName) => mainSDK.SDKStartSpan(moduleName, taskName);

    public void StopSpan(string moduleName, string taskName) => mainSDK.SDKEndSpan(moduleName, taskName);

    public void ReportThreadCount(string scene) => mainSDK.SDKReportTrace(scene);

    public void StartReportCurrent(string scene) => mainSDK.SDKStartCollectCurrent(scene);

    public void StopReportCurrent(string scene) => mainSDK.SDKStopCollectCurrent(scene);

    static JsonNode? Parse(string? json) => string.IsNullOrEmpty(json) ? null : JsonNode.Parse(json);
}
