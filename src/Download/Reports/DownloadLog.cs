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

/// <summary>What downloads write into the engine's log, and tell the game's operators, when a file does not arrive.</summary>
static class DownloadLog
{
    /// <summary>What matters less is not written.</summary>
    public static LogPriority Level { get; set; }

    public static DownloadReportEventHandler? Reported { get; set; }

    /// <summary>A file has not arrived, in spite of all tries.</summary>
    public static void Failed(Uri address, DownloadFault fault)
    {
        if (Level <= LogPriority.WARN)
            Debug.LogWarning($"{address} has not arrived: {fault.Message}");
        if (Reported is not { } report)
            return;
        string text = JsonUtility.ToJson(
            new Failure
            {
                url = address.ToString(),
                err_code = fault.Code,
                err_msg = fault.Message,
            }
        );
        Reports.Add(() => report("download_failed", text));
    }

    sealed class Failure
    {
        public string url = "";
        public int err_code;
        public string err_msg = "";
    }
}
