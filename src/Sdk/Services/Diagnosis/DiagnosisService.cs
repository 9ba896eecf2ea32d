/*
 * Turns a network event into JSON strings and hands them to the monitor of the report service.
 * ReportCdnEvent unpacks the event object, and ReportCdnExtraValueEvent serializes and sends its
 * values.
 */
using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QSDK;

public interface IDiagnosisService : IService
{
    void ReportCdnEvent(DiagnosisCdnEvent? diagnosisCdnEvent);
}

/// <summary>Provides access to reports about downloads and the connection to the game server.</summary>
public static class Diagnosis
{
    public static IDiagnosisService? Service =>
        ServiceProvider.Instance.GetService(ServiceType.Diagnosis, "") as IDiagnosisService;
}

/// <summary>Reports events about downloads and the connection to the game server.</summary>
public sealed class DiagnosisService : IDiagnosisService
{
    public void ReportCdnEvent(DiagnosisCdnEvent? diagnosisCdnEvent)
    {
        if (diagnosisCdnEvent is not { } cdnEvent)
            GLog.LogError("cdnEvent is null.");
        else
            ReportCdnExtraValueEvent(cdnEvent.StartEventName, cdnEvent.Metric, cdnEvent.Category, cdnEvent.ExtraValueJson);
    }

    public void ReportCdnExtraValueEvent(string eventName, JsonNode? metric, JsonNode? category, string? extraValueJson)
    {
        // A null node stays null instead of becoming JSON text. StartUpdateCdnResource therefore
        // sends no metrics, while UpdateCdnResourceFail inherits an empty object and sends that.
        string? metricJson = metric is null ? null : Json.Serialize(metric);
        string? categoryJson = category is null ? null : Json.Serialize(category);
        Engine.Debug.LogWarning($"{eventName} {metricJson} {categoryJson}");
        // Without a report service the event is dropped; only the warning above remains.
        Report.Service?.Monitor.LogEvent(eventName, metricJson, categoryJson, extraValueJson);
    }
}
