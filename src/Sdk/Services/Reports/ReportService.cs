using System.Text.Json.Nodes;
using Engine;
using QMSDK;

namespace QSDK;

/// <summary>Two ways to report: events of the game for its analysts, and whatever its keepers need to know.</summary>
[ScriptApi]
public sealed class ReportService : IReportService
{
    public IETService ET { get; } = new ETService();
    public IMonitorService Monitor { get; } = new MonitorService();
}

/// <summary>Events of the game for its analysts.</summary>
[ScriptApi]
public sealed class ETService : IETService
{
    readonly MainSDK _mainSDK = QMSDKMgr.instance.SDK;

    public void ReportLaunchEvent() => _mainSDK.SDKLaunchEvent();

    /// <param name="jsonParams">What there is to say about the event, as a JSON text; any other text is an error of the caller.</param>
    public void ReportTrackEvent(string eventName, string jsonParams)
    {
        if (string.IsNullOrEmpty(eventName) || string.IsNullOrEmpty(jsonParams))
            GLog.LogError("eventName or jsonParams is null in ReportTrackEvent.");
        _mainSDK.SdkTrackEvent(eventName, JsonNode.Parse(jsonParams));
    }
}
