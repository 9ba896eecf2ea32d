using System.Diagnostics;
using System.Text.Json.Nodes;
using Engine;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Reports))]

namespace Sdk.Desktop;

/// <summary>
/// Writes the reports of the game to a <see cref="ReportFile"/>. New errors are also sent to the upload server, if there is one.
/// Data that only the publisher's analytics could use is dropped.
/// </summary>
sealed class Reports : PlatformService
{
    readonly Dictionary<string, long> startTimes = [];

    /// <summary>
    /// Information from scripts about the player and the game. It is written to the report, and added to errors that are sent to
    /// the server.
    /// </summary>
    readonly JsonObject info = [];

    [Answers("requestQMLogException", "requestQMLogExceptionSyn")]
    void AddError(JsonObject param)
    {
        // The count is stored only at the start of the line, not in the error itself.
        int count = 1;
        if (param["params"] is JsonObject { Count: 1 } extraParams && extraParams["count"] is { } countValue)
        {
            count = countValue.GetValue<int>();
            param.Remove("params");
        }
        if (!Platform.Report.Add("fault", MaskSecrets(param), count))
            return;
        foreach (var (kind, value) in info)
            param[kind] = value?.DeepClone();
        Uploads.SendError(Json.Serialize(param));
    }

    [Answers("requestQMLog")]
    void AddLogLine(JsonObject param) => Platform.Report.Add("log", param);

    [Answers("requestQMLogEvent")]
    void AddEvent(JsonObject param) => Platform.Report.Add("event", MaskSecrets(param));

    [Answers("requestTrackEvent", "sendAnalyticsEvent")]
    void AddTrackEvent(JsonObject param) => Platform.Report.Add("track", MaskSecrets(param));

    [Answers("requestLaunchEvent")]
    void AddLaunch() => Platform.Report.Add("launch", []);

    [Answers("requestQMAddTags", "requestQMAddTagsByJson")]
    void AddTags(JsonObject param) => AddInfo("tags", param);

    [Answers("requestQMAddCustomInfo", "requestQMAddCustomInfoByJson")]
    void AddCustomInfo(JsonObject param) => AddInfo("customInfo", param);

    [Answers("setQMPatchVersion")]
    void SetPatchVersion(JsonObject param)
    {
        Platform.Report.Add("info", param);
        info["patchVersion"] = DataUtils.GetString(param, "version");
    }

    /// <summary>Adds information, which the request contains as an object or as JSON text.</summary>
    void AddInfo(string kind, JsonObject param)
    {
        Platform.Report.Add("info", MaskSecrets(param));
        JsonNode values = info[kind] ??= new JsonObject();
        foreach (var (key, value) in JsonNode.Parse(Json.ToText(param["data"]))!.AsObject())
            values[key] = value?.DeepClone();
    }

    [Answers("startTrace")]
    void StartTrace() => startTimes[""] = Stopwatch.GetTimestamp();

    [Answers("cancelTrace")]
    void CancelTrace() => startTimes.Clear();

    [Answers("endTrace")]
    void EndTrace(JsonObject param)
    {
        if (StopMeasurement("") is { } time && time <= DataUtils.GetLong(param, "maxTimeMs"))
            AddTime("start", param, time);
    }

    [Answers("startSpan")]
    void StartSpan(JsonObject param) => startTimes[Json.Serialize(param)] = Stopwatch.GetTimestamp();

    [Answers("endSpan")]
    void EndSpan(JsonObject param)
    {
        if (StopMeasurement(Json.Serialize(param)) is { } time)
            AddTime("span", param, time);
    }

    [Answers(
        "reportThreadCount",
        "startCollectCurrent",
        "stopCollectCurrent",
        "requestSdkMonitorEvent",
        "requestTrackSDKEvent",
        "requestRegisterDeepLink"
    )]
    void Ignore() { }

    /// <summary>Ends a time measurement and returns its duration in milliseconds, or null if it was not started.</summary>
    double? StopMeasurement(string key) =>
        startTimes.Remove(key, out long start) ? Math.Round(Stopwatch.GetElapsedTime(start).TotalMilliseconds, 1) : null;

    void AddTime(string kind, JsonObject param, double time)
    {
        param["ms"] = time;
        Platform.Report.Add(kind, param);
    }

    /// <summary>Masks secrets. The name, reason and stack of an error are not messages and remain unchanged.</summary>
    static JsonObject MaskSecrets(JsonObject param)
    {
        foreach (string key in param.Select(member => member.Key).ToArray())
            if (key is not ("name" or "reason" or "stack") && param[key] is { } value)
                param[key] = JsonNode.Parse(Secrets.Redact(Json.Serialize(value)));
        return param;
    }
}
