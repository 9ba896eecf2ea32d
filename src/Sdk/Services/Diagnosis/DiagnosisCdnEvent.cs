using System.Text.Json.Nodes;

namespace QSDK;

/// <summary>A network event for the game's reports. The subclasses are the event types.</summary>
public class DiagnosisCdnEvent(string startEventName = "")
{
    public string StartEventName = startEventName;
    public string? ExtraValueJson;

    /// <summary>
    /// Gets the measured values. An event type without values returns null or an empty object, depending on what the readers of
    /// the reports expect.
    /// </summary>
    internal virtual JsonObject? Metric => [];

    /// <summary>Gets the values by which events can be grouped.</summary>
    internal virtual JsonObject Category => [];
}

/// <summary>Reports the quality of the connection to a game server.</summary>
public sealed class GameNetQuality() : DiagnosisCdnEvent("game_net_quality")
{
    public string? ServerIP;
    public string? ServerType;
    public double PingAverage;
    public double PingMinimum;
    public double PingMaximum;
    public double PingStdDev;
    public double PacketLossRate;

    internal override JsonObject Metric =>
        new()
        {
            ["ping_avg"] = PingAverage,
            ["ping_min"] = PingMinimum,
            ["ping_max"] = PingMaximum,
            ["ping_stddev"] = PingStdDev,
            ["packet_loss_rate"] = PacketLossRate,
        };
    internal override JsonObject Category => new() { ["server_ip"] = ServerIP, ["server_type"] = ServerType };
}

public sealed class StartUpdateCdnResource() : DiagnosisCdnEvent("cdn_res_update_start")
{
    public string? ResourceVersion;

    internal override JsonObject? Metric => null;
    internal override JsonObject Category => new() { ["res_version"] = ResourceVersion };
}

public sealed class UpdateCdnResourceFail() : DiagnosisCdnEvent("cdn_res_update_fail")
{
    public string? ResourceVersion;
    public int ErrorCode;
    public string? ErrorMessage;

    internal override JsonObject Category =>
        new()
        {
            ["res_version"] = ResourceVersion,
            ["error_code"] = ErrorCode,
            ["error_msg"] = ErrorMessage,
        };
}

public sealed class UpdateSuccessCdnResource() : DiagnosisCdnEvent("cdn_res_update_finish")
{
    public string? BundleVersion;
    public double SuccessRate;
    public double Duration;
    public double Size;
    public int FileCount;

    internal override JsonObject Metric =>
        new()
        {
            ["success_rate"] = SuccessRate,
            ["duration"] = Duration,
            ["size"] = Size,
            ["file_count"] = FileCount,
        };
    internal override JsonObject Category => new() { ["bundle_version"] = BundleVersion };
}

/// <summary>Reports that the download of a single file failed.</summary>
public sealed class DownloadCdnResourceFail() : DiagnosisCdnEvent("cdn_file_download_fail")
{
    public string? CdnIP;
    public string? URL;
    public string? ErrorCode;
    public string? ErrorMessage;

    internal override JsonObject? Metric => null;
    internal override JsonObject Category =>
        new()
        {
            ["cdn_ip"] = CdnIP,
            ["url"] = URL,
            ["error_code"] = ErrorCode,
            ["error_msg"] = ErrorMessage,
        };
}
