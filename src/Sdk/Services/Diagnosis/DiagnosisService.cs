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
        if (diagnosisCdnEvent is not { } report)
            GLog.LogError("cdnEvent is null.");
        else
            ReportCdnExtraValueEvent(report.StartEventName, report.Metric, report.Category, report.ExtraValueJson);
    }

    public void ReportCdnExtraValueEvent(string eventName, JsonNode? metric, JsonNode? category, string? extraValueJson)
    {
        string? figures = metric is null ? null : Json.Write(metric);
        string? groups = category is null ? null : Json.Write(category);
        Engine.Debug.LogWarning($"{eventName} {figures} {groups}");
        Report.Service?.Monitor.LogEvent(eventName, figures, groups, extraValueJson);
    }
}
