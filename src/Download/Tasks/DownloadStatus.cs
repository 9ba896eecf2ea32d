namespace Kaldor;

/// <summary>The status of a download. Negative values are the possible results of a run.</summary>
public enum DownloadStatus
{
    Idle = 0,
    Prepare = 1,
    Start = 2,
    Connected = 3,
    Progress = 4,
    Retry = 5,
    Failed = -1,
    Paused = -2,
    Succeed = -3,
    Canceled = -4,
}
