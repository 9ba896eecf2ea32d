using System.Text.Json.Nodes;
using Engine;
using QMSDK;

namespace QSDK;

/// <summary>Provides two types of reports: game events for analytics, and technical information for the operators.</summary>
[ScriptApi]
public sealed class ReportService : IReportService
{
    public IETService ET { get; } = new ETService();
    public IMonitorService Monitor { get; } = new MonitorService();
}

/// <summary>Reports game events for analytics.</summary>
[ScriptApi]
public sealed class ETService : IETService
{
    readonly MainSDK mainSDK = QMSDKMgr.instance.SDK;

    public void ReportLaunchEvent() => mainSDK.SDKLaunchEvent();

    /// <param name="jsonParams">
    /// The properties of the event as JSON text. An exception is thrown if the text is not valid JSON.
    /// </param>
    public void ReportTrackEvent(string eventName, string jsonParams)
    {
        if (string.IsNullOrEmpty(eventName) || string.IsNullOrEmpty(jsonParams))
            GLog.LogError("eventName or jsonParams is null in ReportTrackEvent.");
        mainSDK.SdkTrackEvent(eventName, JsonNode.Parse(jsonParams));
    }
}
