namespace Kaldor;

/// <summary>How far a download is. What has ended is negative; the same numbers say how a batch of a package ended.</summary>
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
