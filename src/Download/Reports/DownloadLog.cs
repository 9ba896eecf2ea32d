using Engine;
using Debug = Engine.Debug;

namespace Kaldor;

public enum LogPriority
{
    VERBOSE = 0,
    DEBUG = 1,
    INFO = 2,
    WARN = 3,
    ERROR = 4,
}

/// <summary>Logs failed downloads, and passes them to <see cref="ReportHandler"/>.</summary>
static class DownloadLog
{
    /// <summary>Gets or sets the lowest level that is logged.</summary>
    public static LogPriority Level { get; set; }

    public static DownloadReportEventHandler? ReportHandler { get; set; }

    /// <summary>Logs and reports a file that could not be downloaded in any attempt.</summary>
    public static void LogFailure(Uri address, DownloadException error)
    {
        if (Level <= LogPriority.WARN)
            Debug.LogWarning($"Cannot download {address}: {error.Message}");
        if (ReportHandler is not { } handler)
            return;
        string json = JsonUtility.ToJson(
            new Failure
            {
                url = address.ToString(),
                err_code = error.Code,
                err_msg = error.Message,
            }
        );
        CallbackQueue.Add(() => handler("download_failed", json));
    }

    sealed class Failure
    {
        public string url = "";
        public int err_code;
        public string err_msg = "";
    }
}
