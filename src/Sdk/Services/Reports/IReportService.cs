using Engine;
using QMSDK;

namespace QSDK;

/// <summary>Provides two types of reports: game events for analytics, and technical information for the operators.</summary>
[ScriptApi(WithoutMembers = true)]
public interface IReportService : IService
{
    IETService ET { get; }
    IMonitorService Monitor { get; }
}

/// <summary>Reports game events for analytics.</summary>
[ScriptApi(WithoutMembers = true)]
public interface IETService
{
    void ReportLaunchEvent();
    void ReportTrackEvent(string eventName, string jsonParams);
}

/// <summary>Reports technical information to the operators of the game.</summary>
[ScriptApi(WithoutMembers = true)]
public interface IMonitorService
{
    [NoVAzaviz]
    void ReportException(ExceptionInfo exceptionInfo);

    [NoVAzaviz]
    void ReportExceptionByDelay(ExceptionInfo exceptionInfo);
    void AddTags(Dictionary<string, string>? tagMap);
    void AddTagsByJson(string? tagMapJsonStr);
    void AddCustomInfo(Dictionary<string, string>? customInfo);
    void AddCustomInfoByJson(string? customInfoJsonStr);
    void Log(MonitorLogLevel level, string content);
    void LogEvent(string eventName, string? metric, string? category, string? extraValue);
    void UploadFile(UploadFileInfo info, Dictionary<string, string> extraInfo, UploadFileDelegate? callback);
    void ReportPatchVersion(string? version);
    void ReportLogByUsers(long startTime, long endTime, string scene, ReportALogByUsersEventHandler? callback);
    void EnableSystemLogUpload(bool enable);
    void OutputSystemLog(List<string> contents);
    event SystemLogUploadEventHandler? SystemLogUploadEvent;
    void StartTrace();
    void StopTrace(string launchTag, long maxTimeMs, string endActivityName);
    void CancelTrace();
    void StartSpan(string moduleName, string taskName);
    void StopSpan(string moduleName, string taskName);
    void ReportThreadCount(string scene);
    void StartReportCurrent(string scene);
    void StopReportCurrent(string scene);
}

/// <summary>Provides access to the game's reports. Scripts call <c>Report.get_Service()</c>.</summary>
[ScriptApi]
public static class Report
{
    public static IReportService? Service => ServiceProvider.Instance.GetService(ServiceType.Report, "") as IReportService;
}

/// <summary>An error to report. The two JSON texts are omitted from the report if they are null or empty.</summary>
/// <param name="FilterJson">The values by which reports can be searched, as JSON text.</param>
public sealed record ExceptionInfo(string Name, string Reason, string Stack, string? FilterJson, string? ExtraParamsJson);

/// <summary>A file to upload, with its type and the part of the game that it belongs to.</summary>
[ScriptApi]
public sealed class UploadFileInfo(string path, string? type = null, string? scene = null)
{
    public string Path = path;
    public string? Type = type;
    public string? Scene = scene;
}

/// <summary>The severity of a log line. The values are those of <see cref="QMDevLogLevel"/>.</summary>
public enum MonitorLogLevel
{
    Warn,
    Error,
    Exception,
    Assert,
    ProcessInfo,
}

public delegate void UploadFileDelegate(Result uploadFileCallback);

public delegate void SystemLogUploadEventHandler(Dictionary<string, string> info);
